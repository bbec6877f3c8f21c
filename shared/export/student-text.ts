import type { PeerRosterEntry } from '../behavior/peer-refs';
import { plainLetters } from '../text/letters';

/*
 * In a note about a child, the teacher mentions another child as "@Sam" or "@Sam Okafor". If a mention does not match
 * exactly one child, the note is never printed. This is checked when the note is saved.
 */

export interface NameMention {
  token: string;
  index: number;
  studentId?: string;
  ambiguousWith?: string[];
}

export interface ScannedStudentText {
  text: string;
  mentions: NameMention[];
  hasUnresolvedMention: boolean;
}

const WORD = "[\\p{L}\\p{Nd}][\\p{L}\\p{M}\\p{Nd}'’-]*";
const MENTION = new RegExp(`@(${WORD})(?:\\s+${WORD})?`, 'gu');

export function scanStudentText(text: string, roster: readonly PeerRosterEntry[]): ScannedStudentText {
  const mentions = Array.from(text.matchAll(MENTION), (match): NameMention => {
    const [found, firstWord = ''] = match;
    const wholeToken = found.slice(1);
    const whole = resolveToken(wholeToken, roster);
    // In "@Sam today" only "Sam" is a name. The second word counts only if both words together match a child.
    const [token, students] =
      whole.length > 0 ? [wholeToken, whole] : [firstWord, resolveToken(firstWord, roster)];
    const mention = { token, index: match.index };
    if (students.length === 1) return { ...mention, studentId: students[0] };
    return students.length > 1 ? { ...mention, ambiguousWith: students } : mention;
  });
  return { text, mentions, hasUnresolvedMention: mentions.some((mention) => !mention.studentId) };
}

/**
 * Compares the token with one kind of name after another, and stops at the first kind that matches. Returns several children
 * if they share that name.
 */
function resolveToken(token: string, roster: readonly PeerRosterEntry[]): string[] {
  const ways: ((entry: PeerRosterEntry) => string)[] = [
    // Skips children without a last name. Otherwise their first name would count as a full name, and would be preferred to
    // the same first name of another child.
    (entry) => entry.legalLast && `${entry.legalFirst} ${entry.legalLast}`,
    (entry) => entry.legalLast && `${entry.goesBy} ${entry.legalLast}`,
    (entry) => entry.goesBy,
    (entry) => entry.legalFirst,
  ];
  // Tries the exact spelling before the one without accents: if there are a Jose and a José, "@José" means José.
  const spellings = [(name: string) => name.normalize('NFC').toLowerCase(), plainLetters];
  for (const way of ways)
    for (const spelt of spellings) {
      const students = roster.filter((entry) => spelt(way(entry)).trim() === spelt(token));
      if (students.length > 0) return students.map((entry) => entry.studentId);
    }
  return [];
}
