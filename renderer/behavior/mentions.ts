import type { PeerRosterEntry } from '#shared/behavior/peer-refs';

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
  const typed = query.text.toLowerCase();
  return roster
    .filter(
      ({ studentId, goesBy, legalFirst, legalLast }) =>
        !without.includes(studentId) && `${goesBy} ${legalFirst} ${legalLast}`.toLowerCase().includes(typed),
    )
    .slice(0, AT_MOST);
}
