import { useEffect } from 'react';
import type { SchoolClass } from '../common/classes';

/** The props of each tab of the admin screen. */
export interface TabProps {
  yearId: string;
  classes: SchoolClass[];
  /** Shows the result of an action at the foot of the window, until the teacher does something else. */
  onDone: (sentence: string) => void;
  /** Shows a message that has to be read, such as where a document was saved. It stays until the teacher presses on it. */
  onDelivered: (sentence: string) => void;
  /** Shows above the tabs why data could not be loaded. Null removes the message. */
  onFailedRead: (sentence: string | null) => void;
  /**
   * The element around the tabs. On the money tab it stays visible while the page scrolls, so that tab renders its controls
   * into it.
   */
  head: HTMLElement | null;
}

export function useFailedRead({ onFailedRead }: TabProps, error: string | null): void {
  useEffect(() => onFailedRead(error), [onFailedRead, error]);
}
