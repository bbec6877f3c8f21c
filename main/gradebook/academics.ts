import type { AcademicsSummary, CategoryLine, SubjectAcademics, Trend } from '#shared/gradebook/replies';
import { compare, type Fraction } from '#shared/grades/fraction';
import { type Average, NO_AVERAGE, periodGrade, yearToDate } from '#shared/grades/math';
import { renderGrade } from '#shared/grades/scales';
import type { GradingPeriod, Subject } from '#shared/year/replies';
import type { Db } from '../db/sql';
import { listPeriods, listSubjects } from '../db/year';
import { aliasSetFor } from '../roster';
import { classesOfStudent } from './classes-of-student';
import { findSetup, type GradingSetup, scoredAssignmentsFor } from './store';

/** Returns a child's grades in all subjects of all classes, for one grading period and over the year. */
export function studentAcademics(
  db: Db,
  studentId: string,
  yearId: string,
  gradingPeriodId: string,
): AcademicsSummary {
  const sections = classesOfStudent(db, aliasSetFor(db, studentId), yearId);
  const periods = listPeriods(db, yearId);
  const subjects = sections.flatMap((section) =>
    listSubjects(db, section.id).flatMap((subject) => {
      const setup = findSetup(db, subject.id);
      if (!setup) return [];
      const grades = subjectGrades(db, subject, setup, studentId, periods, gradingPeriodId);
      return [{ sectionId: section.id, sectionName: section.name, ...grades }];
    }),
  );
  return { studentId, yearId, gradingPeriodId, subjects, sections, multiSection: sections.length > 1 };
}

function subjectGrades(
  db: Db,
  subject: Subject,
  { config, scale }: GradingSetup,
  studentId: string,
  periods: GradingPeriod[],
  gradingPeriodId: string,
): Omit<SubjectAcademics, 'sectionId' | 'sectionName'> {
  const wholeYear = scoredAssignmentsFor(db, subject.id, studentId);
  const scoresOf = (periodId: string) =>
    wholeYear.filter(({ record }) => record.grading_period_id === periodId);
  const render = (average: Average) => renderGrade(average, scale);

  const scores = gradingPeriodId === '' ? wholeYear : scoresOf(gradingPeriodId);
  const result = periodGrade(scores, config);
  const grades = periods.map(({ id }) =>
    id === gradingPeriodId ? result.grade : periodGrade(scoresOf(id), config).grade,
  );
  const place = periods.findIndex((period) => period.id === gradingPeriodId);
  const current = grades[place] ?? NO_AVERAGE;
  const previous = grades[place - 1] ?? NO_AVERAGE;
  return {
    subjectId: subject.id,
    subjectName: subject.name,
    scaleName: scale.name,
    current: render(current),
    previous: render(previous),
    trend: trendOf(current, previous),
    yearToDate: render(yearToDate(grades)),
    categories: result.categories.map(
      ({ categoryId, average, droppedCount }): CategoryLine => ({
        categoryId,
        name: config.categories.find((category) => category.id === categoryId)?.name ?? 'Uncategorised',
        appliedWeightPercent: weightPercent(result.normalizedWeights.get(categoryId)),
        rendered: render(average),
        droppedCount,
      }),
    ),
    assignments: scores.map(({ record, score }) => ({
      assignmentId: record.id,
      name: record.name,
      dueDate: record.due_date,
      pointsPossible: record.points_possible,
      ...score,
    })),
    periodSeries: periods.map((period, index) => ({
      periodId: period.id,
      label: period.label,
      rendered: render(grades[index] ?? NO_AVERAGE),
    })),
  };
}

const weightPercent = (weight: Fraction | undefined): string | null =>
  weight ? (Number((weight.num * 10_000n) / weight.den) / 100).toFixed(1) : null;

/** Compares the exact grades: from 84.96 to 85.04 is up, though both are shown as 85.0. */
export function trendOf(current: Average, previous: Average): Trend | null {
  if (!current.present || !previous.present) return null;
  const difference = compare(current.value, previous.value);
  if (difference === 0) return 'flat';
  return difference > 0 ? 'up' : 'down';
}
