import type { GradeGridData, GridCell } from '#shared/gradebook/replies';
import { assignmentStats, periodGrade } from '#shared/grades/math';
import { renderGrade } from '#shared/grades/scales';
import { type Db, sql } from '../../db/sql';
import { classRoll } from '../../roster';
import { readScale, readSubjectConfig, scoredAssignmentsForClass } from '../store';

/** All that the score grid shows of one subject and grading period. */
export function buildGrid(db: Db, subjectId: string, gradingPeriodId: string): GradeGridData {
  const config = readSubjectConfig(db, subjectId);
  const scale = readScale(db, subjectId);
  const { section_id } = sql<{ section_id: string }>(db, 'SELECT section_id FROM subject WHERE id = ?').get(
    subjectId,
  ) as { section_id: string };
  const students = classRoll(db, section_id).map(({ id, first_name, last_name, preferred_name }) => ({
    id,
    first_name,
    last_name,
    preferred_name,
  }));
  const studentIds = students.map((student) => student.id);
  const { assignments, scored } = scoredAssignmentsForClass(db, subjectId, studentIds, gradingPeriodId);

  const cells: GridCell[] = [];
  const columns = new Map<string, GridCell[]>(assignments.map((assignment) => [assignment.id, []]));
  const studentGrades = [...scored].map(([studentId, row]) => {
    for (const { assignment, score } of row) {
      if (score.earned === null && score.status === null) continue;
      const cell = { studentId, assignmentId: assignment.id, ...score };
      cells.push(cell);
      columns.get(assignment.id)?.push(cell);
    }
    return { studentId, rendered: renderGrade(periodGrade(row, config).grade, scale) };
  });
  return {
    subjectId,
    scale,
    config,
    students,
    assignments,
    cells,
    studentGrades,
    assignmentStats: assignments.map((assignment) =>
      assignmentStats(assignment, columns.get(assignment.id) ?? [], config.missingCountsAsZero),
    ),
  };
}
