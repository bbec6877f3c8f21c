import { createContext, useContext } from 'react';
import type { AppStatusReply } from '#shared/shell/replies';
import type { ChecklistItem } from '../shell/setup-items';

/** The screens of the main window, whether built or still to come. */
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

/** What the frame offers to the screen it shows. */
export interface Frame {
  status: AppStatusReply | null;
  /** What there is to set up, or null before it was first read. */
  setup: ChecklistItem[] | null;
  /** Shows another screen and, if asked, puts the focus in one of its fields. */
  goTo: (screen: ScreenKey, fieldId?: string) => void;
  /** Counts the badge of Forms or of Admin anew, after a screen changed what it counts. */
  countAgain: (badge: 'forms' | 'admin') => void;
}

export const FrameContext = createContext<Frame>({
  status: null,
  setup: null,
  goTo: () => {},
  countAgain: () => {},
});

export const useFrame = () => useContext(FrameContext);
