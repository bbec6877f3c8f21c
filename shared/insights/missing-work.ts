import { joinWithAnd } from '../text/sentence';
import { addDays } from '../time';
import { buildCard, type FiredRule, type InsightCard, spanOf } from './cards';

/**
 * Finds children whose work has begun to go missing. Work counts by its due date, not by the day on which "missing" was
 * typed.
 */

export const SPIKE_WINDOW_SCHOOL_DAYS = 10;
export const SPIKE_COUNT = 3;
export const GATE_WINDOW_SCHOOL_DAYS = 20;
export const GATE_ASSIGNMENTS = 5;
export const STREAK_LENGTH = 2;
/** The rule `streak-after-clean` needs this many calendar days without missing work before the streak. */
export const CLEAN_RUN_UP_DAYS = 30;

/** The dates of a class, sorted, up to the date for which the insights are computed. */
interface ClassWork {
  schoolDays: readonly string[];
  /** One date per assignment, so a date can occur more than once. */
  sectionDueDates: readonly string[];
}

export interface MissingWorkInput extends ClassWork {
  studentId: string;
  /** Sorted by due date, without blank cells. */
  marks: readonly WorkMark[];
}

export interface WorkMark {
  assignmentId: string;
  subjectId: string;
  subjectName: string;
  dueDate: string;
  missing: boolean;
}

export function missingWorkSpike(input: MissingWorkInput): InsightCard | undefined {
  const since = trailingSchoolDayStart(input.schoolDays, SPIKE_WINDOW_SCHOOL_DAYS);
  if (since === undefined || !missingWorkGateMet(input)) return undefined;
  return buildCard('missing-work', input.studentId, null, [
    newlyMissing(input, since),
    streakAfterClean(input, since),
  ]);
}

/** Whether the class has had enough assignments lately to say anything about a child. */
export function missingWorkGateMet({ schoolDays, sectionDueDates }: ClassWork): boolean {
  const from = trailingSchoolDayStart(schoolDays, GATE_WINDOW_SCHOOL_DAYS);
  const to = schoolDays.at(-1);
  if (from === undefined || to === undefined) return false;
  return sectionDueDates.filter((date) => from <= date && date <= to).length >= GATE_ASSIGNMENTS;
}

/** Returns the first of the last `count` school days, or the first of all if there are fewer. */
export const trailingSchoolDayStart = (schoolDays: readonly string[], count: number): string | undefined =>
  schoolDays.at(-count) ?? schoolDays[0];

export const trailingMissingRun = (marks: readonly WorkMark[]): WorkMark[] =>
  marks.slice(marks.findLastIndex(({ missing }) => !missing) + 1);

const subjectsOf = (marks: readonly WorkMark[]) =>
  joinWithAnd([...new Set(marks.map(({ subjectName }) => subjectName))]);

const dueDatesOf = (marks: readonly WorkMark[]) => spanOf(marks.map(({ dueDate }) => dueDate));

function newlyMissing({ marks, schoolDays }: MissingWorkInput, since: string): FiredRule | undefined {
  const lastDay = schoolDays.at(-1) ?? '';
  const missed = marks.filter(({ missing, dueDate }) => missing && since <= dueDate && dueDate <= lastDay);
  if (missed.length < SPIKE_COUNT) return undefined;
  const { from, to } = dueDatesOf(missed);
  return {
    rule: 'newly-missing',
    severity: 'medium',
    headline: `${missed.length} assignments missing in the last ${SPIKE_WINDOW_SCHOOL_DAYS} school days`,
    math: `${missed.length} missing due ${from}–${to} · ${subjectsOf(missed)}`,
    from,
    to,
  };
}

function streakAfterClean({ marks }: MissingWorkInput, since: string): FiredRule | undefined {
  const run = trailingMissingRun(marks);
  if (run.length < STREAK_LENGTH) return undefined;
  const { from, to } = dueDatesOf(run);
  const cleanFrom = addDays(from, -CLEAN_RUN_UP_DAYS);
  const wasClean = !marks.some(({ missing, dueDate }) => missing && cleanFrom <= dueDate && dueDate < from);
  // A run whose last due date is before `since` is too old to report.
  if (!wasClean || to < since) return undefined;
  return {
    rule: 'streak-after-clean',
    severity: 'high',
    headline: `${run.length} in a row missing, after a clean month`,
    math: `Nothing missing ${cleanFrom}–${addDays(from, -1)}, then ${run.length} consecutive missing ${from}–${to} · ${subjectsOf(run)}`,
    from,
    to,
  };
}
