import { displayName, initials } from '../roster/names';

/*
 * Behavior text names another child by a token that holds the child's id, never by a typed name. Every page
 * decides anew how the token reads: as initials, in every printed document.
 */

export interface PeerRosterEntry {
  studentId: string;
  /** The preferred name, or the legal first name when there is none. */
  goesBy: string;
  legalFirst: string;
  legalLast: string;
}

export interface PeerMention {
  studentId: string;
  index: number;
  raw: string;
}

export interface PlainNameHit {
  matched: string;
  index: number;
  /** More than one when children share the name. */
  candidates: string[];
}

export interface RenderOptions {
  roster: readonly PeerRosterEntry[];
  style: 'initials' | 'full';
}

export const WITHHELD_TEXT = '[text withheld — entry contains unresolved student names]';

const TOKEN = /@\{([0-9a-f-]{8,})\}/gi;

export const mentionToken = (studentId: string) => `@{${studentId}}`;

export function extractMentions(text: string): PeerMention[] {
  return Array.from(text.matchAll(TOKEN), (match) => ({
    studentId: match[1] ?? '',
    index: match.index,
    raw: match[0],
  }));
}

const nameOf = (entry: PeerRosterEntry) => ({
  first_name: entry.legalFirst,
  last_name: entry.legalLast,
  preferred_name: entry.goesBy.trim(),
});

export const initialsOf = (entry: PeerRosterEntry) => initials(nameOf(entry));
export const fullNameOf = (entry: PeerRosterEntry) => displayName(nameOf(entry));

export function renderPeerReferences(text: string, { roster, style }: RenderOptions): string {
  const byId = new Map(roster.map((entry) => [entry.studentId, entry]));
  return text.replace(TOKEN, (_token, studentId: string) => {
    const entry = byId.get(studentId);
    if (!entry) return '[a student]';
    return style === 'full' ? fullNameOf(entry) : initialsOf(entry);
  });
}

/** One plain name anywhere in an entry withholds every text of that entry. */
export function textForPrint(field: { body: string; entryUnresolved: boolean }, options: RenderOptions) {
  return field.entryUnresolved ? WITHHELD_TEXT : renderPeerReferences(field.body, options);
}

interface ScanOptions {
  excludeStudentIds?: readonly string[];
}

/** The names of children that the teacher typed as words, the longest and most exact first to claim its place. */
export function scanForPlainNames(
  text: string,
  roster: readonly PeerRosterEntry[],
  { excludeStudentIds = [] }: ScanOptions = {},
): PlainNameHit[] {
  const named = new Map<string, { name: string; candidates: Set<string> }>();
  const needles = roster
    .filter((entry) => !excludeStudentIds.includes(entry.studentId))
    .flatMap(needlesOf)
    .sort((a, b) => Number(b.full) - Number(a.full) || b.name.length - a.name.length);
  for (const { name, studentId } of needles) {
    const needle = named.get(name.toLowerCase()) ?? { name, candidates: new Set() };
    needle.candidates.add(studentId);
    named.set(name.toLowerCase(), needle);
  }

  const composed = compose(straightened(text).replace(TOKEN, (token) => ' '.repeat(token.length)));
  const hits: (PlainNameHit & { end: number })[] = [];
  const lowerText = composed.text.toLowerCase();
  for (const [lowerName, { name, candidates }] of named) {
    // Few names of a whole school are in a text, and a pattern for each is slow to make.
    if (!lowerText.includes(lowerName)) continue;
    for (const match of composed.text.matchAll(wholeWord(name))) {
      const index = composed.placeOf(match.index);
      const end = composed.placeOf(match.index + match[0].length);
      if (hits.some((hit) => index < hit.end && end > hit.index)) continue;
      hits.push({ matched: text.slice(index, end), index, end, candidates: [...candidates] });
    }
  }
  return hits.sort((a, b) => a.index - b.index).map(({ end: _, ...hit }) => hit);
}

export function hasPlainNames(text: string, roster: readonly PeerRosterEntry[], options?: ScanOptions) {
  return scanForPlainNames(text, roster, options).length > 0;
}

function needlesOf({ studentId, goesBy, legalFirst, legalLast }: PeerRosterEntry) {
  const needles = [
    { name: `${legalFirst} ${legalLast}`, full: true },
    { name: `${goesBy} ${legalLast}`, full: true },
    { name: goesBy, full: false },
    { name: legalFirst, full: false },
  ];
  return needles
    .map(({ name, full }) => ({ name: straightened(name.trim().normalize('NFC')), full, studentId }))
    .filter(({ name }) => name !== '');
}

/** A name may be typed with either apostrophe, whichever the roster has. */
const straightened = (text: string) => text.replaceAll('’', "'");

/** Scripts whose sentences have no blanks, or that join a name to the next syllable. */
const WITHOUT_BLANKS = String.raw`[\p{scx=Hani}\p{scx=Hira}\p{scx=Kana}\p{scx=Hang}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}]`;
const startsWithout = new RegExp(`^${WITHOUT_BLANKS}`, 'v');
const endsWithout = new RegExp(`${WITHOUT_BLANKS}$`, 'v');
const PART_OF_WORD = String.raw`[[\p{L}\p{M}\p{Nd}_]--${WITHOUT_BLANKS}]`;

/**
 * A name counts only where no other part of a word touches it: "José" is in "José hit", "Art" not in "party". Where
 * words are not set apart, something always does, and it counts all the same.
 */
function wholeWord(name: string): RegExp {
  const literal = name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
  const before = startsWithout.test(name) ? '' : `(?<!${PART_OF_WORD})`;
  const after = endsWithout.test(name) ? '' : `(?!${PART_OF_WORD})`;
  return new RegExp(`${before}${literal}${after}`, 'giv');
}

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** The text in the form that names are compared in, with the way back to each place in the text as typed. */
function compose(typed: string): { text: string; placeOf: (index: number) => number } {
  if (typed.normalize('NFC') === typed) return { text: typed, placeOf: (index) => index };
  const places: number[] = [];
  let text = '';
  for (const { segment, index } of letters.segment(typed)) {
    const letter = segment.normalize('NFC');
    for (let unit = 0; unit < letter.length; unit += 1) places.push(index + (letter === segment ? unit : 0));
    text += letter;
  }
  return { text, placeOf: (index) => places[index] ?? typed.length };
}
