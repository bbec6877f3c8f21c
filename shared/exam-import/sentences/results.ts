/*
 * Words what happened to single results and sums up a finished import. The texts about one result
 * explain why a score is missing, cannot be stored, or differs from what the teacher has in the
 * cell. `CellValue` and `file` carry points in hundredths, while worths and points taken from the
 * file stay text, so that a number the gradebook cannot hold is still shown exactly. `broughtIn`
 * turns the counts of an `ImportSummary` into one paragraph.
 */
import { counted } from '../../text/sentence';
import { type CellValue, cellWord, MOST_POINTS, OTHER_PROGRAM, points, quoted } from './words';

/* Texts about one result. Points that come as text are shown exactly as in the file. */

export const waitingForMarking = (pending: string) =>
  `${pending} ${pending === '1' ? 'point' : 'points'} of written answers still waiting for marking.`;

export const NOT_FINISHED = 'Has not finished the exam.';

export const DID_NOT_SIT = 'Did not sit the exam.';

/**
 * The position is the count, so `COUNTS[3]` is "three". Above six the caller falls back to digits.
 */
const COUNTS = ['no', 'one', 'two', 'three', 'four', 'five', 'six'];

export function tooManyDecimals(value: string): string {
  // Zeros at the end do not count as decimal places: "7.1250" leaves "125" and is said to have
  // three. A value without a point gives 0.
  const decimals = value.split('.')[1]?.replace(/0+$/, '').length ?? 0;
  return `${value} has ${COUNTS[decimals] ?? decimals} decimal places, and Orvane keeps two. Change the hand-added points or marks in ${OTHER_PROGRAM} to two decimal places, then save the file again.`;
}

export const tooLargeToHold = (value: string) =>
  `${value} points is more than Orvane can hold — ${MOST_POINTS} is the most. Check the points in ${OTHER_PROGRAM}.`;

export const differentTotal = (resultWorth: string, examWorth: string) =>
  `This result is worth ${resultWorth} and the exam is worth ${examWorth}, and this version of Orvane cannot hold a result worth a different total. Nothing is written for it.`;

/** Returns undefined for a blank cell. */
export const gradebookKeeps = (cell: CellValue): string | undefined =>
  cell.kind === 'blank' ? undefined : `The gradebook keeps ${cellWord(cell)}.`;

/**
 * The kind of cell is checked first, because a cleared or marked cell needs its own verb. For
 * points, `importedBefore` decides between changing an imported score and entering one by hand.
 */
export function changedByYou(yours: CellValue, file: number, importedBefore: boolean): string {
  const fileSays = `the file says ${points(file)}.`;
  if (yours.kind === 'blank') return `You cleared this; ${fileSays}`;
  if (yours.kind === 'status') return `You marked this ${cellWord(yours)}; ${fileSays}`;
  if (importedBefore) return `You changed this to ${cellWord(yours)}; ${fileSays}`;
  return `You entered ${cellWord(yours)} here; ${fileSays}`;
}

/** What an import has written. */
export interface ImportSummary {
  scores: number;
  /** The number of exams with at least one written score. */
  exams: number;
  /** Their names, in the order in which they were created. */
  newAssignments: string[];
  changedAssignments: number;
  classesTied: number;
  studentsMatched: number;
}

export function broughtIn(summary: ImportSummary): string {
  const { scores, exams, newAssignments, changedAssignments, classesTied, studentsMatched } = summary;
  // A count of zero gives false and is filtered out, so "and" appears only when both classes and
  // students are named.
  const recognised = [
    classesTied > 0 && counted(classesTied, 'class', 'classes'),
    studentsMatched > 0 && counted(studentsMatched, 'student', 'students'),
  ].filter(Boolean);
  // Each part is a full sentence or false, and only the sentences are joined. With 3 scores, 1
  // exam and nothing else the result is "Wrote 3 scores across 1 exam."
  return [
    scores === 0
      ? 'No scores were written.'
      : `Wrote ${counted(scores, 'score', 'scores')} across ${counted(exams, 'exam', 'exams')}.`,
    newAssignments.length > 0 &&
      `New in the gradebook: ${newAssignments.map((name) => quoted(name)).join(', ')}.`,
    changedAssignments > 0 &&
      `${counted(changedAssignments, 'assignment was', 'assignments were')} updated from the file.`,
    recognised.length > 0 && `Orvane will recognise ${recognised.join(' and ')} from now on.`,
  ]
    .filter(Boolean)
    .join(' ');
}
