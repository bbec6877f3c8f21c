import { plainLetters } from '../text/letters';
import type { StudentName } from './names';

type MaybeNamed = { [K in keyof StudentName]?: StudentName[K] | null };

/**
 * Whether two records have no name in common. If so, the teacher is warned that they may not be one child. An empty name is
 * not a shared name.
 */
export function namesShareNothing(one: MaybeNamed, other: MaybeNamed): boolean {
  const parts = nameParts(other);
  return !nameParts(one).some((part) => parts.includes(part));
}

/** O'Neill, ONeill and O Neill are one name, and so are José and Jose. */
function nameParts({ first_name, last_name, preferred_name }: MaybeNamed): string[] {
  return [first_name, last_name, preferred_name]
    .map((name) => plainLetters(name ?? '').replace(/[^\p{L}\p{M}]/gu, ''))
    .filter((part) => part !== '');
}
