import type { Ask } from '../common/ask-panel';
import type { Press } from '../common/press';
import type { Removals } from './removals';

/**
 * The props that every card of the Family tab gets. After each change that a card saves through them, the whole tab is
 * loaded again.
 */
export interface FamilyCard {
  studentId: string;
  actions: Press;
  ask: Ask;
  removals: Removals;
}

/** Returns the beginning of a text, for the accessible names of its buttons. */
export const firstWords = (text: string) => text.slice(0, 40);
