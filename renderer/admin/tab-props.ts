import { useEffect } from 'react';
import type { SchoolClass } from '../common/classes';

/** What the screen gives each of its tabs. */
export interface TabProps {
  yearId: string;
  classes: SchoolClass[];
  /** Says at the foot of the window what a press came to. The sentence goes with the next thing that the teacher does. */
  onDone: (sentence: string) => void;
  /** The same for a sentence that has to be read, such as what became of a paper: it stays until she presses on it. */
  onDelivered: (sentence: string) => void;
  /** Says above the tabs why something could not be read, until it can. */
  onFailedRead: (sentence: string | null) => void;
  /** The name and the tabs. What a tab draws into it stays in sight with them. */
  head: HTMLElement | null;
}

export function useFailedRead({ onFailedRead }: TabProps, error: string | null): void {
  useEffect(() => onFailedRead(error), [onFailedRead, error]);
}
