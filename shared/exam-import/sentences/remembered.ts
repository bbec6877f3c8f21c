/*
 * Words the list of remembered matches: its headings, each live or retired match, the question
 * before retiring one, and the outcome. A match may have no stored student name, so the texts that
 * take a nullable `fileName` put a phrase in its place that fits its position in the sentence.
 * `reasonRefusal` checks the teacher's reason before a match is retired, and `places` lists the
 * scores that retiring leaves alone. `HoldingPlace` also serves the reply types of the import.
 */
import { endSentence, joinWithAnd } from '../../text/sentence';
import { OTHER_PROGRAM, quoted, readableDate } from './words';

/* Texts about the list of remembered matches. `fileName` is null for old matches, from before names were stored. */

export const REMEMBERED_HEADING = `Remembered from ${OTHER_PROGRAM}`;

/** Other texts use this to say where the list is. */
export const WHERE_REMEMBERED = `Gradebook, Setup, “${REMEMBERED_HEADING}”`;

export const REMEMBERED_HINT = `Who each student from ${OTHER_PROGRAM} is in your gradebook, as you said when a results file came in. If one is wrong, retire it: the next file asks again who that student is.`;

export const NOTHING_REMEMBERED_YET = `Nothing is remembered from ${OTHER_PROGRAM} yet.`;

export const REMEMBERED_WILL_SHOW =
  'Once a results file comes in and you say who each student in it is, each match shows here, with a way to put a wrong one right.';

export const NAME_NOT_KEPT = 'A student whose name the next results file will show';

/** Replaces a student's name that was not stored, in a list of names in the middle of a sentence. */
export const FROM_AN_EARLIER_FILE = 'a student from an earlier file';

/** An assignment in which a child still has exactly the points that were imported. */
export interface HoldingPlace {
  assignmentName: string;
  className: string;
  subjectName: string;
  periodLabel: string;
}

/**
 * Gives for example “Quiz” (Room 12, Math, Q1). Class, subject and period are included because
 * assignments can share a name; equal entries are not merged.
 */
const places = (holding: readonly HoldingPlace[]) =>
  joinWithAnd(
    holding.map(
      ({ assignmentName, className, subjectName, periodLabel }) =>
        `${quoted(assignmentName)} (${className}, ${subjectName}, ${periodLabel})`,
    ),
  );

/**
 * The filter drops a missing or empty term, so that no separator is left hanging: a null name with
 * the term "Fall" gives the general phrase, then " · Fall".
 */
export const examClassHeading = (name: string | null, term: string | null) =>
  [name ?? `A class from ${OTHER_PROGRAM}`, term].filter(Boolean).join(' · ');

/**
 * Null is no error here: the match itself outlasts a school year, while the tie to a class is made
 * for one year.
 */
export const tiedTo = (className: string | null) =>
  className === null
    ? 'This school year you have not said which of your classes this is; the next results file asks.'
    : `This school year it is ${className} in your gradebook.`;

/**
 * `readableDate` accepts only a plain date and would return a full timestamp unchanged, so the
 * first ten characters are cut out: "2026-10-02T19:05:00Z" becomes "2026-10-02".
 */
export const rememberedAs = (fileName: string | null, child: string, matchedAt: string) =>
  `${fileName ?? NAME_NOT_KEPT} is ${child} — matched ${readableDate(matchedAt.slice(0, 10))}.`;

/**
 * Only a real name gets quotation marks; around the general phrase they would make it look like a
 * name. The name is not shortened.
 */
const named = (fileName: string | null) => (fileName === null ? NAME_NOT_KEPT : `“${fileName}”`);

export const notThisChild = (fileName: string | null, child: string) => `${named(fileName)} is not ${child}…`;

export const notThisChildIn = (fileName: string | null, child: string, examClass: string) =>
  `${named(fileName)} in ${examClass} is not ${child}…`;

/**
 * `who` appears twice in the middle of the sentence, where the capitalised `NAME_NOT_KEPT` would
 * not fit, so a missing name becomes "this student".
 */
export function retireExplained(fileName: string | null, child: string, examClass: string): string {
  const who = fileName ?? 'this student';
  return `Orvane will stop treating ${who} from ${examClass} as ${child}, and the next results file asks again who ${who} is.`;
}

/**
 * An empty list does not mean that nothing was ever imported, only that no imported score is still
 * as it came in. Otherwise the places are named, because wrong scores have to be corrected there
 * by hand.
 */
export const scoresStay = (child: string, holding: readonly HoldingPlace[]) =>
  holding.length === 0
    ? 'Retiring it changes no score, and no score that came in through this match is still as it came in.'
    : `Retiring it changes no score: ${child} keeps the ${holding.length === 1 ? 'one' : 'ones'} that came in through this match, in ${places(holding)}. Change them there if they belong to someone else.`;

export const RETIRE_REASON_LABEL = 'Why this match is wrong';

export const RETIRE_REASON_EXAMPLE = 'Example: I chose the wrong child in a hurry.';

export const RETIRE_NEEDS_REASON = 'Say why this match is wrong first, so the record keeps it.';

/** The most characters that a reason can have, not counting spaces around it. */
export const RETIRE_REASON_MAX = 500;

export const RETIRE_REASON_TOO_LONG = `That reason is longer than the record keeps (${RETIRE_REASON_MAX} characters). Shorten it, then retire the match.`;

/** Returns undefined if the reason is fine. */
export function reasonRefusal(reason: string): string | undefined {
  // The length is measured after trimming, so a reason made only of spaces counts as empty.
  // Exactly 500 characters pass and 501 are refused.
  const { length } = reason.trim();
  if (length === 0) return RETIRE_NEEDS_REASON;
  if (length > RETIRE_REASON_MAX) return RETIRE_REASON_TOO_LONG;
}

export const retiredOn = (fileName: string | null, child: string, at: string, reason: string) =>
  `${fileName ?? NAME_NOT_KEPT} was ${child} until ${readableDate(at.slice(0, 10))}. Why: ${endSentence(reason)}`;

/**
 * Needs at least one place, as the sentence has no wording for an empty list; `scoresStay` does.
 */
export const stillHolding = (child: string, holding: readonly HoldingPlace[]) =>
  `${child} still holds what came in through it, in ${places(holding)}.`;

export const retiredNow = (fileName: string | null, child: string) =>
  `${fileName ?? NAME_NOT_KEPT} is no longer matched to ${child}. The next results file asks who they are.`;

export const sharedInList = (child: string, fileNames: readonly string[]) =>
  `${fileNames.join(' and ')} are both ${child}, because two records for ${child} were merged, so the import writes nothing for either. Retire the match that is wrong, and the next file can write again.`;

export const MATCH_GONE =
  'That match is no longer on the list as it was. The list now shows it as it is; nothing was changed.';

/**
 * For a match that was retired before this request. `retiredNow` is for the request that retires
 * it.
 */
export const alreadyRetired = (fileName: string | null, child: string) =>
  `${fileName ?? NAME_NOT_KEPT} is already no longer matched to ${child}; nothing was changed.`;
