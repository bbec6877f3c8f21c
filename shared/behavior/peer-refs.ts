import { asTyped } from '../roster/name-comparison';
import { withoutJoints } from '../roster/name-letters';
import { displayName, initials } from '../roster/names';
import { plainLetters } from '../text/letters';

/*
 * Behavior texts refer to another child by a token with the child's id, not by a typed name. The tokens are replaced each
 * time a text is shown: in printed documents, always by initials.
 */

export interface PeerRosterEntry {
  studentId: string;
  /** The preferred name, or the legal first name if there is none. */
  goesBy: string;
  legalFirst: string;
  legalLast: string;
  /** The child's class, if another child of that year has the same name. */
  section?: string;
  /** Whether the child is in the class whose children come first. */
  isHere?: boolean;
  /** Set if the child has left, or if the record was merged into another one. These come last in a roster. */
  former?: true;
}

export interface PeerMention {
  studentId: string;
  index: number;
  raw: string;
}

export interface PlainNameHit {
  matched: string;
  index: number;
  /** The ids of all children with this name. */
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

export const nameOf = (entry: PeerRosterEntry) => ({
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
    return (entry && (style === 'full' ? fullNameOf(entry) : initialsOf(entry))) || '[a student]';
  });
}

/** If another child's name is typed in any text of an entry, none of its texts is printed. */
export function textForPrint(field: { body: string; entryUnresolved: boolean }, options: RenderOptions) {
  return field.entryUnresolved ? WITHHELD_TEXT : renderPeerReferences(field.body, options);
}

interface ScanOptions {
  excludeStudentIds?: readonly string[];
}

/**
 * Finds the names of children that the teacher typed instead of a reference. Where two names overlap, a full name counts
 * before a first name, and a longer one before a shorter one.
 */
export function scanForPlainNames(
  text: string,
  roster: readonly PeerRosterEntry[],
  { excludeStudentIds = [] }: ScanOptions = {},
): PlainNameHit[] {
  const plain = plainText(text.replace(TOKEN, (token) => ' '.repeat(token.length)));
  const letters = withoutJoints(plain.text);
  const hits: { index: number; end: number; candidates: Set<string> }[] = [];
  for (const needle of needlesOf(roster)) {
    const { studentId } = needle;
    // This quick check comes first: a text contains few names of the whole school, and building a pattern for each one is
    // slow.
    if (!letters.includes(needle.bare) || excludeStudentIds.includes(studentId)) continue;
    for (const match of plain.text.matchAll(wholeWord(needle))) {
      const index = plain.placeOf(match.index);
      const end = plain.placeOf(match.index + match[0].length);
      if (isOnlyAWord(text.slice(index, end), needle)) continue;
      const claimed = hits.find((hit) => index < hit.end && end > hit.index);
      if (!claimed) hits.push({ index, end, candidates: new Set([studentId]) });
      else if (claimed.index === index && claimed.end === end) claimed.candidates.add(studentId);
    }
  }
  return hits
    .sort((a, b) => a.index - b.index)
    .map(({ index, end, candidates }) => ({
      matched: text.slice(index, end),
      index,
      candidates: [...candidates],
    }));
}

/**
 * Common words. Some are also names of children, with or without accents: Will, Saw, Mỹ, Thế, Sơn. Test is a child whom the
 * teacher added to try the program out. See `isOnlyAWord`.
 */
const COMMON_WORDS =
  `a about after all also am an and any are as at back be because been before but by came can could
  day did do even for from get go got had has have he her him his how i if in into is it its just let like long man may
  me my new no not now of off on one or other our out over ran said sat saw say see she so some son test than that the
  their them then there they this to too two up us was way we well went were what when who why will with would yes yet
  you your`.split(/\s+/);

/**
 * A common word counts as a first name only if it is written like the name, with its accents and its capital letter. So "My"
 * is not Mỹ, and "will" is not Will.
 */
function isOnlyAWord(typed: string, { first, last }: Needle): boolean {
  const small = typed.toLowerCase();
  if (last !== '' || !COMMON_WORDS.includes(small)) return false;
  return typed === small || small !== first.toLowerCase();
}

/** Whether the entry is only another record of a child whom the roster has already, such as a merged one. */
export const isRepeated = (entry: PeerRosterEntry, roster: readonly PeerRosterEntry[]) =>
  entry.former === true && !needlesOf(roster).some(({ studentId }) => studentId === entry.studentId);

export function hasPlainNames(text: string, roster: readonly PeerRosterEntry[], options?: ScanOptions) {
  return scanForPlainNames(text, roster, options).length > 0;
}

interface Needle {
  studentId: string;
  first: string;
  /** Empty if the first name is searched for alone. */
  last: string;
  /** The letters of both names, without accents, spaces and hyphens. A quick search uses them. */
  bare: string;
}

const bare = (name: string) => withoutJoints(plainLetters(name));

/** Caches the names to search for, because a page searches many texts for the names of the same roster. */
const needlesOfRoster = new WeakMap<readonly PeerRosterEntry[], Needle[]>();

/**
 * Leaves out the names of a former child that an earlier one in the roster has, too: both can be records of the same child.
 */
function needlesOf(roster: readonly PeerRosterEntry[]): Needle[] {
  const known = needlesOfRoster.get(roster);
  if (known) return known;
  const all = roster
    .flatMap(({ studentId, former, goesBy, legalFirst, legalLast }) =>
      [
        { first: legalFirst, last: legalLast },
        { first: goesBy, last: legalLast },
        { first: goesBy, last: '' },
        { first: legalFirst, last: '' },
      ].map(({ first, last }) => ({
        studentId,
        former,
        first,
        last,
        bare: bare(first) && bare(first + last),
      })),
    )
    .filter((needle) => needle.bare !== '');
  const firstWith = new Map(all.toReversed().map((needle) => [needle.bare, needle.studentId]));
  const needles = all
    .filter((needle) => !needle.former || firstWith.get(needle.bare) === needle.studentId)
    .sort((a, b) => Number(b.last !== '') - Number(a.last !== '') || b.bare.length - a.bare.length);
  needlesOfRoster.set(roster, needles);
  return needles;
}

/** Matches a letter of a script without spaces between words, or of Korean, which attaches particles to a name. */
const WITHOUT_BLANKS = String.raw`[\p{scx=Hani}\p{scx=Hira}\p{scx=Kana}\p{scx=Hang}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}]`;
const startsWithout = new RegExp(`^${WITHOUT_BLANKS}`, 'v');
const endsWithout = new RegExp(`${WITHOUT_BLANKS}$`, 'v');
const PART_OF_WORD = String.raw`[[\p{L}\p{M}\p{Nd}_]--${WITHOUT_BLANKS}]`;

/**
 * Finds a name only as a whole word: "José" in "José hit", but not "Art" in "party". In the scripts of `WITHOUT_BLANKS`,
 * other letters can touch the name, so there it is found anywhere.
 */
function wholeWord({ first, last }: Needle): RegExp {
  const names = [first, last].map(asTyped).filter(Boolean);
  const before = startsWithout.test(names[0] ?? '') ? '' : `(?<!${PART_OF_WORD})`;
  const after = endsWithout.test(names.at(-1) ?? '') ? '' : `(?!${PART_OF_WORD})`;
  return new RegExp(`${before}${names.join(' ')}${after}`, 'gv');
}

let graphemes: Intl.Segmenter | undefined;

/**
 * Returns the text in lower case and without accents, to search it for names. `placeOf` converts an index in that text to
 * the index in the typed one.
 */
function plainText(typed: string): { text: string; placeOf: (index: number) => number } {
  const whole = plainLetters(typed);
  if (whole === typed.toLowerCase()) return { text: whole, placeOf: (index) => index };
  const places: number[] = [];
  let text = '';
  // Created only when needed, because creating it is slow and few texts need it.
  graphemes ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  for (const { segment, index } of graphemes.segment(typed)) {
    const letter = plainLetters(segment);
    for (let unit = 0; unit < letter.length; unit += 1)
      places.push(index + (letter.length === segment.length ? unit : 0));
    text += letter;
  }
  return { text, placeOf: (index) => places[index] ?? typed.length };
}
