/*
 * Builds the sentences that tell the teacher why an exam stays out of the gradebook, or which of
 * two differing values is kept. The functions only word a decision: the caller has already
 * compared the values and picked the sentence, and nothing here checks a limit or a date. Titles
 * and assignment names pass through `quoted`, which shortens long ones, and dates pass through
 * `readableDate`, which expects the form 2026-10-02 and returns other text unchanged.
 */
import { MOST_POINTS, OTHER_PROGRAM, points, quoted, readableDate } from './words';

/* Texts about one exam, with its title in the file, or about one assignment, with its name in the gradebook. */

/** The most characters that an assignment's name can have. */
export const ASSIGNMENT_NAME_MAX = 200;

/** Why the gradebook cannot store a number exactly. */
export type CannotHold = 'decimals' | 'too-large';

/**
 * Both numbers are in hundredths, so 1250 stands for 12.5 points. Passing whole points would show
 * a hundredth of the real worth.
 */
export const worthChangedByYou = (yours: number, file: number) =>
  `You changed what it is worth to ${points(yours)}; the file says ${points(file)}.`;

export const renamedByYou = (yours: string, file: string) =>
  `You renamed it ${quoted(yours)}; the file calls it ${quoted(file)}.`;

/**
 * `quoted` shows at most 60 characters of the title, while the count is that of the full title:
 * one of 230 characters appears cut, but the sentence still says 230.
 */
export const titleTooLong = (title: string) =>
  `${quoted(title)} cannot come in as it stands: its title is ${title.length} characters long, and a gradebook assignment's name holds ${ASSIGNMENT_NAME_MAX}. Shorten the title in ${OTHER_PROGRAM}, save the file again and open the new one.`;

export const titleTooLongToFollow = (title: string, kept: string) =>
  `The file now calls it ${quoted(title)}, which is longer than a gradebook name holds (${ASSIGNMENT_NAME_MAX} characters), so the name stays ${quoted(kept)}.`;

/**
 * `worth` is text and not hundredths, because a worth such as 12.345 has no exact value in
 * hundredths and must still be shown as it is.
 */
export function examWorthCannotBeHeld(title: string, worth: string, why: CannotHold): string {
  // Each branch continues the sentence after "points, ", so a new reason must read on from there
  // without a capital letter or a full stop.
  const because =
    why === 'decimals'
      ? 'and Orvane keeps two decimal places'
      : `more than the ${MOST_POINTS} Orvane can hold`;
  return `${quoted(title)} cannot come in as it stands: it is worth ${worth} points, ${because}. Correct its total in ${OTHER_PROGRAM}, save the file again and open the new one.`;
}

export const outsideTheYear = (title: string, givenOn: string, yearLabel: string) =>
  `${quoted(title)} was given on ${readableDate(givenOn)}, which is outside ${yearLabel}, so there is no grading period to file it in. It stays out of this gradebook.`;

/**
 * Unlike `outsideTheYear`, this is for a day that the teacher can still cover by changing the
 * grading periods, so it says how.
 */
export const noPeriodCovers = (title: string, givenOn: string, yearLabel: string) =>
  `${quoted(title)} was given on ${readableDate(givenOn)}, and no grading period of ${yearLabel} covers that day. Add or widen a grading period on the Year & classes screen, then open the file again.`;

/**
 * The date from the file comes before the kept one. Both are plain strings, so the compiler does
 * not notice if a caller swaps them.
 */
export const dateKept = (title: string, file: string, kept: string) =>
  `The file dates ${quoted(title)} ${readableDate(file)}; your gradebook has it on ${readableDate(kept)}, and the import leaves the date and its grading period as they are.`;

export const removedEarlier = (name: string) =>
  `You removed ${quoted(name)} from the gradebook after it came in, so it stays removed and nothing is written to it.`;

export const inAClosedYear = (name: string, yearLabel: string) =>
  `${quoted(name)} belongs to ${yearLabel}, which is closed, so nothing is written to it.`;

export const inAnotherClass = (name: string, where: string) =>
  `${quoted(name)} is filed under ${where} in your gradebook, so nothing is written to it here.`;

export const cameInUnderAnotherClass = (title: string) =>
  `${quoted(title)} came in before under a different class in the file, so nothing is written to it from this one.`;

export const noSubjects = (className: string, title: string) =>
  `${className} has no subjects in the gradebook, so there is nowhere to file ${quoted(title)}.`;

export const nothingLandsYet = (title: string) =>
  `${quoted(title)} has no finished, marked result for anyone you have said who they are, so it is not added to the gradebook yet. It will be offered again.`;
