import type { Ask } from '../common/ask-panel';
import type { Option } from '../common/drop-down';
import type { Press } from '../common/press';

/** What the teacher has chosen at the top of the screen. Every tab gets it. */
export interface InView {
  yearId: string;
  /** Undefined while the year has no class. */
  sectionId: string | undefined;
  date: string;
  /** The children who are in the class on `date`, for every field that chooses a child. */
  roster: Option[];
}

/**
 * Adds the two ways to change something: `actions` at once, and `ask` after a question. After either, all lists are loaded
 * again.
 */
export interface Editing extends InView {
  actions: Press;
  ask: Ask;
}

/** Returns an empty text if the child is not in the list, for example after another class or date was chosen. */
export const chosenChild = (roster: Option[], studentId: string): string =>
  roster.some(({ value }) => value === studentId) ? studentId : '';
