import { type Average, type PeriodGradeResult, periodGrade, yearToDate } from '#shared/grades/math';
import { type RenderedGrade, renderGrade } from '#shared/grades/scales';
import type { Db } from '../../db/sql';
import { listPeriods } from '../../db/year';
import { readScale, readSubjectConfig, scoredAssignmentsFor } from '../store';

/** One child's grade in one subject and grading period. */
export function studentPeriodGrade(
  db: Db,
  subjectId: string,
  studentId: string,
  gradingPeriodId: string,
): { studentId: string; period: PeriodGradeResult; rendered: RenderedGrade } {
  const config = readSubjectConfig(db, subjectId);
  const scale = readScale(db, subjectId);
  const period = periodGrade(scoredAssignmentsFor(db, subjectId, studentId, gradingPeriodId), config);
  return { studentId, period, rendered: renderGrade(period.grade, scale) };
}

export function studentYearToDate(
  db: Db,
  subjectId: string,
  studentId: string,
  yearId: string,
): { average: Average; rendered: RenderedGrade } {
  const average = yearToDate(
    listPeriods(db, yearId).map(
      (period) => studentPeriodGrade(db, subjectId, studentId, period.id).period.grade,
    ),
  );
  return { average, rendered: renderGrade(average, readScale(db, subjectId)) };
}
