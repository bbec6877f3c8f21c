import type { Ask } from '../common/ask-panel';
import type { Option } from '../common/choice-list';
import type { Press } from '../common/press';

/** What the head of the screen has chosen, as every tab is given it. */
export interface InView {
  yearId: string;
  /** None while the year has no class. */
  sectionId: string | undefined;
  date: string;
  /** The class on that date, for every choice of a child. */
  roster: Option[];
}

/** With the two ways to change something. Everything is read again after either. */
export interface Editing extends InView {
  actions: Press;
  ask: Ask;
}

/** A choice counts only while its list shows it: another class or date may not have that child. */
export const chosenChild = (roster: Option[], studentId: string): string =>
  roster.some(({ value }) => value === studentId) ? studentId : '';
