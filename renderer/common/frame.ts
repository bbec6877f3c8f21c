import { type ComponentType, createContext, useContext } from 'react';
import type { StudentName } from '#shared/roster/names';
import type { AppStatusReply } from '#shared/shell/replies';
import type { TypedName } from './student-search';

/** The screens of the main window. */
export type ScreenKey =
  | 'setup'
  | 'insights'
  | 'roster'
  | 'gradebook'
  | 'attendance'
  | 'behavior'
  | 'schedule'
  | 'groups'
  | 'seating'
  | 'live'
  | 'family'
  | 'support'
  | 'pullouts'
  | 'documents'
  | 'subfolder'
  | 'losttime'
  | 'conferences'
  | 'forms'
  | 'admin'
  | 'files'
  | 'year'
  | 'backup'
  | 'settings';

/** A line of the checklist. */
export interface ChecklistItem {
  id: string;
  title: string;
  why: string;
  done: boolean;
  required: boolean;
  screen: ScreenKey;
  /** The field that has the focus on arrival. */
  focus?: string;
}

/** What the frame offers to the screen it shows. */
export interface Frame {
  status: AppStatusReply | null;
  /** What there is to set up, or null before it was first read. */
  setup: ChecklistItem[] | null;
  /** Shows another screen and, if asked, puts the focus in one of its fields. */
  goTo: (screen: ScreenKey, fieldId?: string) => void;
  /** Counts a badge anew, after a screen changed what it counts. With that of Setting up goes the school year. */
  countAgain: (badge: 'setup' | 'forms' | 'admin') => void;
}

export const FrameContext = createContext<Frame>({
  status: null,
  setup: null,
  goTo: () => {},
  countAgain: () => {},
});

export const useFrame = () => useContext(FrameContext);

/** The window hears it when she asks the sidebar for the screen that she is on: that one goes back to its beginning. */
export const ASKED_AGAIN = 'asked-again';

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
  /** A name that she ended with Enter, and nobody is found yet. */
  named?: TypedName;
  /** A name that she has not ended. */
  search?: string;
  narrative?: string;
}
