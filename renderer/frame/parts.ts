import type { ComponentType } from 'react';
import type { OpenProfile } from '../roster/profile/tabs';

/** What a feature shows outside its own folder. */
export interface FeatureParts {
  /** The screen behind its entry in the sidebar. */
  screen?: ComponentType;
  /** Its tab of a child's profile. */
  profileTab?: ComponentType<OpenProfile>;
  /** Its short word about the child, on the profile's overview. */
  profileStrip?: ComponentType<OpenProfile>;
  panels?: Panels;
}

/** Panels that open over any screen. */
export interface Panels {
  quickNote?: ComponentType<{
    yearId: string | null;
    onClose: () => void;
    /** Closes the note and opens the behavior logger, for the student chosen in the note. */
    onLogBehavior: (studentId?: string) => void;
  }>;
  behaviorLogger?: ComponentType<{ yearId: string | null; studentId?: string; onClose: () => void }>;
}
