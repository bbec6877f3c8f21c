import type { Assignment } from '#shared/gradebook/replies';
import { div } from '#shared/grades/fraction';
import { countedEarned, isCounted, periodGrade, type SubjectGradeConfig } from '#shared/grades/math';
import { hundredthsToFraction } from '#shared/grades/units';
import type { PeriodSnapshot, TrendPoint } from '#shared/insights/grade-slide';
import type { WorkMark } from '#shared/insights/missing-work';
import { byLocale, byText } from '#shared/text/order';
import type { GradingPeriod } from '#shared/year/replies';
import { type Db, sql } from '../db/sql';
import { type AssignmentScore, scoredAssignmentsForClass } from '../gradebook';

/** Reads the grades of a class for the detectors, with the gradebook’s own functions. So both show the same grades. */

export interface SubjectWork {
  id: string;
  name: string;
  assignments: Assignment[];
  /** By student id: all assignments of the year, each with the child’s score. */
  scored: Map<string, AssignmentScore[]>;
}

/** Returns all subjects of the class, also inactive ones. Each is read once for all children, not once per child. */
export function workOfClass(db: Db, sectionId: string, studentIds: string[]): SubjectWork[] {
  return sql<{ id: string; name: string }>(
    db,
    'SELECT id, name FROM subject WHERE section_id = ? ORDER BY sort, name',
  )
    .all(sectionId)
    .map((subject) => ({ ...subject, ...scoredAssignmentsForClass(db, subject.id, studentIds) }));
}

/**
 * Returns the period that contains the date, or else the last one that has begun, and the period before it. `periods` must
 * be sorted by date.
 */
export function comparedPeriods(
  periods: readonly GradingPeriod[],
  asOf: string,
): { current?: GradingPeriod; prior?: GradingPeriod } {
  const begun = periods.filter(({ start_date }) => start_date <= asOf);
  const current = begun.find(({ end_date }) => asOf <= end_date) ?? begun.at(-1);
  const place = current ? periods.indexOf(current) : 0;
  return { current, prior: periods[place - 1] };
}

export const inPeriod = (scores: readonly AssignmentScore[], { id }: GradingPeriod): AssignmentScore[] =>
  scores.filter(({ record }) => record.grading_period_id === id);

export function snapshotOf(
  period: GradingPeriod,
  scores: readonly AssignmentScore[],
  config: SubjectGradeConfig,
): PeriodSnapshot {
  const counted = scores.filter(({ score }) => isCounted(score, config.missingCountsAsZero));
  return {
    gradingPeriodId: period.id,
    label: period.label,
    startDate: period.start_date,
    endDate: period.end_date,
    grade: periodGrade(scores, config).grade,
    countedScores: counted.length,
    categories: [...new Set(counted.map(({ assignment }) => assignment.categoryId ?? ''))].sort(byText),
  };
}

/** Leaves out extra credit: it has no possible points, and so no percentage. */
export function trendSequence(
  scores: readonly AssignmentScore[],
  { missingCountsAsZero }: SubjectGradeConfig,
): TrendPoint[] {
  return scores
    .filter(({ assignment, score }) => assignment.pointsPossible > 0 && isCounted(score, missingCountsAsZero))
    .sort(({ record: a }, { record: b }) => byDueDate(a, b) || byLocale(a.name, b.name))
    .map(({ record, assignment, score }) => ({
      date: record.due_date,
      percent: div(countedEarned(score), hundredthsToFraction(assignment.pointsPossible)),
    }));
}

const byDueDate = (a: Assignment, b: Assignment) => byText(a.due_date, b.due_date) || a.sort - b.sort;

/** Returns the child’s marks in all subjects for work due up to `asOf`. A blank cell is not a mark. */
export const marksOf = (work: readonly SubjectWork[], studentId: string, asOf: string): WorkMark[] =>
  work
    .flatMap((subject) =>
      (subject.scored.get(studentId) ?? [])
        .filter(({ record, score }) => record.due_date <= asOf && (score.earned !== null || score.status))
        .map(({ record, score }) => ({ subject, record, score })),
    )
    .sort(({ record: a }, { record: b }) => byDueDate(a, b) || byText(a.id, b.id))
    .map(({ subject, record, score }) => ({
      assignmentId: record.id,
      subjectId: subject.id,
      subjectName: subject.name,
      dueDate: record.due_date,
      missing: score.status === 'missing',
    }));

export const sectionDueDates = (work: readonly SubjectWork[], asOf: string): string[] =>
  work
    .flatMap(({ assignments }) => assignments.map(({ due_date }) => due_date))
    .filter((date) => date <= asOf)
    .sort(byText);
