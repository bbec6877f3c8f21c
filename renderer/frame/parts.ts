import type { ComponentType } from 'react';
import type { StudentName } from '#shared/roster/names';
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
    /** Closes the note and opens the behavior logger in its place. */
    onLogBehavior: (start: LoggerStart) => void;
  }>;
  behaviorLogger?: ComponentType<LoggerStart & { yearId: string | null; onClose: () => void }>;
}

/** What the behavior logger begins with. */
export interface LoggerStart {
  student?: { id: string } & StudentName;
  narrative?: string;
}
