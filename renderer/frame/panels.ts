import type { ComponentType } from 'react';
import type { StudentName } from '#shared/roster/names';

/** Panels that open over any screen. */
export interface Panels {
  quickNote: ComponentType<{
    yearId: string | null;
    onClose: () => void;
    /** Closes the note and opens the behavior logger in its place. */
    onLogBehavior: (start: LoggerStart) => void;
  }>;
  behaviorLogger: ComponentType<LoggerStart & { yearId: string | null; onClose: () => void }>;
}

/** What the behavior logger begins with. */
export interface LoggerStart {
  student?: { id: string } & StudentName;
  narrative?: string;
}
