import type { Ask } from '../common/ask-panel';
import type { Press } from '../common/press';
import type { Removals } from './removals';

/** What each card of the Family tab is given. Everything is read again after whatever these write. */
export interface FamilyCard {
  studentId: string;
  actions: Press;
  ask: Ask;
  removals: Removals;
}

/** The first words of a text, for the name of its button. */
export const firstWords = (text: string) => text.slice(0, 40);
