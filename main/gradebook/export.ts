import { buildEnforcedCsv, type CsvColumn } from '#shared/export/csv';
import type { Assignment } from '#shared/gradebook/replies';
import type { Score } from '#shared/grades/math';
import { printHundredths } from '#shared/grades/units';
import { goesBy } from '#shared/roster/names';
import type { Db } from '../db/sql';
import { listSubjects } from '../db/year';
import { classRoll, type ListedStudent } from '../roster';
import { scoredAssignmentsForClass } from './store';

interface GradebookRow {
  student: ListedStudent;
  subject: string;
  record: Assignment;
  score: Score;
}

export const GRADEBOOK_CSV_COLUMNS: readonly CsvColumn<GradebookRow>[] = [
  { group: 'ID-GN', header: 'Goes by', value: ({ student }) => goesBy(student) },
  { group: 'ID-LN', header: 'Legal first', value: ({ student }) => student.first_name },
  { group: 'ID-LN', header: 'Legal last', value: ({ student }) => student.last_name },
  { group: 'ID-S', header: 'Student ID', value: ({ student }) => student.school_id ?? '' },
  { group: 'GRD', header: 'Subject', value: ({ subject }) => subject },
  { group: 'GRD', header: 'Assignment', value: ({ record }) => record.name },
  { group: 'GRD', header: 'Points possible', value: ({ record }) => printHundredths(record.points_possible) },
  {
    group: 'GRD',
    header: 'Score',
    value: ({ score }) => (score.earned === null ? '' : printHundredths(score.earned)),
  },
  { group: 'GRD', header: 'Status', value: ({ score }) => score.status ?? '' },
];

/** Writes one line for each child and assignment of the grading period, even if there is no score. */
export function exportGradebookCsv(db: Db, sectionId: string, gradingPeriodId: string): string {
  const students = classRoll(db, sectionId);
  const studentIds = students.map((student) => student.id);
  const rows = listSubjects(db, sectionId).flatMap((subject) => {
    const { scored } = scoredAssignmentsForClass(db, subject.id, studentIds, gradingPeriodId);
    return students.flatMap((student) =>
      (scored.get(student.id) ?? []).map(
        ({ record, score }): GradebookRow => ({ student, subject: subject.name, record, score }),
      ),
    );
  });
  return buildEnforcedCsv('csv-gradebook', GRADEBOOK_CSV_COLUMNS, rows).csv;
}
