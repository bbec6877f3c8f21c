/*
 * Words the questions that the teacher answers before an import, the refusals of answers that no
 * longer fit, and the hints beside the choices. `stillWaiting` reduces the list of open questions
 * to one sentence, which `whyNotYet` gives as the reason why the file cannot be imported yet. If
 * no question is open but there is nothing to do, `whyNothingToDo` chooses among the `NOTHING_`
 * texts and `EVERY_CLASS_LEFT`.
 */
import { counted } from '../../text/sentence';
import { OTHER_PROGRAM, quoted, readableDate } from './words';

/* The questions of the import, and the texts beside their answers. */

export const sayWhichClass = (fileClass: string) =>
  `Say which of your classes ${fileClass} is, or leave it for now.`;

export const sayWho = (fileName: string, fileClass: string) =>
  `Say who ${fileName} in ${fileClass} is, or leave them out this time.`;

export const chooseSubject = (title: string) =>
  `Choose a subject for ${quoted(title)}, or leave it for later.`;

export const chooseCategory = (title: string, subject: string) =>
  `Choose a category for ${quoted(title)} in ${subject}.`;

export const subjectNotInClass = (title: string) =>
  `The subject chosen for ${quoted(title)} is not one of this class's subjects. Choose again.`;

export const categoryNotInSubject = (title: string, subject: string) =>
  `The category chosen for ${quoted(title)} is not one of ${subject}'s categories. Choose again.`;

/** Returns the first open question, and how many more there are. */
export function stillWaiting(sentences: readonly string[]): string | undefined {
  // For an empty list `first` is undefined, and the next line returns it, which callers read as
  // "no question is open".
  const [first, ...others] = sentences;
  if (first === undefined || others.length === 0) return first;
  // `others` leaves out the question that is shown: three sentences give the first one and "2 more
  // questions are waiting above."
  const tail = others.length === 1 ? 'One more question is' : `${others.length} more questions are`;
  return `${first} ${tail} waiting above.`;
}

export const NOTHING_IN_FILE =
  'There is nothing to bring in from this file yet: nobody in it has a finished, marked result.';

/**
 * Used when each finished and marked result in the tied classes is unchanged. If at least one of
 * them is not, yet nothing would be written, `NOTHING_CHANGES` is used, because "already in your
 * gradebook" would be untrue.
 */
export const NOTHING_TO_WRITE =
  'There is nothing to write: every score in this file is already in your gradebook.';

export const NOTHING_CHANGES =
  'Nothing in this file would change your gradebook as things stand, so there is nothing to write.';

/**
 * Chosen when no class of the file is tied to a class in the gradebook, after the check for a
 * class that cannot come in and for a file without results.
 */
export const EVERY_CLASS_LEFT = 'Every class in this file is left for now, so there is nothing to write.';

export const WHO_IS_WHO_HINT = `Orvane knows a student from ${OTHER_PROGRAM} by the identity it gives them, never by their name. Say once who each of these is, and Orvane remembers it.`;

/**
 * The verb is part of both forms, so that it agrees with the number: "1 student in this file is",
 * "2 students in this file are".
 */
export const alreadyKnown = (students: number, className: string) =>
  `${counted(students, 'student in this file is', 'students in this file are')} already known in ${className}.`;

export const tiedAlready = (className: string) => `This is ${className} in your gradebook.`;

/** Added after the name of a student. */
export const OFF_THE_LIST = ` (taken off the list in ${OTHER_PROGRAM})`;

/**
 * The quotation marks are written here because `quoted` would cut a long name, and the teacher has
 * to see exactly which child is meant.
 */
export const useChild = (child: string) => `Use “${child}”`;

export const hasThisName = (child: string, className: string) => `${child} in ${className} has this name.`;

export const goesByHere = (legalName: string, child: string, className: string) =>
  `${legalName} goes by ${child} in ${className}.`;

export const PLACEMENT_HINT =
  'Each new exam becomes one assignment: named as the exam is, dated the day it was given, and out of what it is worth.';

/**
 * `worth` is ready-made text and is shown as given; only the date is reworded.
 */
export const examLegend = (title: string, givenOn: string, worth: string) =>
  `${title} · given ${readableDate(givenOn)} · out of ${worth}`;

export const subjectFor = (exam: string) => `Subject for ${exam}`;

export const categoryFor = (exam: string) => `Category for ${exam}`;

/**
 * A null category means that there is none to name, so the separator goes too: "Math" alone, but
 * "Math · Quizzes" with one.
 */
const placed = (subject: string, category: string | null) =>
  category === null ? subject : `${subject} · ${category}`;

export const sameAsLastTime = (subject: string, category: string | null) =>
  `Same as last time: ${placed(subject, category)}`;

export const sameAsLastTimeFor = (exam: string, subject: string, category: string | null) =>
  `Same as last time for ${exam}: ${placed(subject, category)}`;

export const periodNote = (periodLabel: string, givenOn: string) =>
  `It goes in ${periodLabel}, the grading period that holds ${readableDate(givenOn)}.`;

export const marksNote = (subject: string, worth: string) =>
  `${subject} shows marks, so this exam is kept as points out of ${worth}, the way any assignment with its own total is.`;
