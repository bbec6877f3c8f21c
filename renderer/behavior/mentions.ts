import { nameOf, type PeerRosterEntry } from '#shared/behavior/peer-refs';
import { isNamed } from '#shared/roster/name-comparison';

/** What is typed after an at sign, to find a child by. */
export interface MentionQuery {
  text: string;
  /** Where the at sign stands. */
  at: number;
}

const LONGEST = 40;
const AT_MOST = 8;

export function mentionQuery(text: string, caret: number): MentionQuery | null {
  const at = text.lastIndexOf('@', caret - 1);
  if (caret === 0 || at === -1) return null;
  const typed = text.slice(at + 1, caret);
  return /[\s{]/.test(typed) || typed.length > LONGEST ? null : { text: typed, at };
}

/** Those any of whose names holds what was typed, in the order of the roster. */
export function suggestedPeers(
  query: MentionQuery | null,
  roster: readonly PeerRosterEntry[],
  without: readonly string[],
): PeerRosterEntry[] {
  if (!query) return [];
  const isMeant = query.text ? isNamed(query.text) : () => true;
  return roster
    .filter((entry) => !without.includes(entry.studentId) && isMeant(nameOf(entry)))
    .slice(0, AT_MOST);
}
