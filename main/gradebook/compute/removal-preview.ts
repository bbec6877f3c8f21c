import type { AssignmentRemovalPreview, GradeGridData } from '#shared/gradebook/replies';
import { isCounted } from '#shared/grades/math';
import type { RenderedGrade } from '#shared/grades/scales';
import { displayNames } from '#shared/roster/names';
import { withPendingChange } from '../../db/preview';
import type { Db } from '../../db/sql';
import { GradebookError } from '../error';
import { getAssignment, voidAssignment } from '../store';
import { buildGrid } from './grid';

const PREVIEW_REASON = 'preview';

/** Returns a text such as "90.0% (A)", or "no grade". */
export function describeGrade({ percentText, label }: RenderedGrade): string {
  if (percentText === null) return 'no grade';
  return label ? `${percentText}% (${label})` : `${percentText}%`;
}

/**
 * Finds out how the grades of the class would change without an assignment (rule G17 in `shared/grades/math.ts`). With
 * drop-lowest, other scores can begin or cease to count as well. So this really removes the assignment, and then rolls that
 * back.
 */
export function previewVoidAssignment(db: Db, assignmentId: string): AssignmentRemovalPreview {
  const assignment = getAssignment(db, assignmentId);
  if (!assignment) throw new GradebookError('That assignment has already been removed.');
  const grid = () => buildGrid(db, assignment.subject_id, assignment.grading_period_id);
  const before = grid();
  const after = withPendingChange(
    db,
    () => voidAssignment(db, assignmentId, PREVIEW_REASON),
    grid,
    'The effect of removing this assignment could not be worked out.',
  );

  const { missingCountsAsZero } = before.config;
  const names = displayNames(before.students);
  const cells = before.cells.filter((cell) => cell.assignmentId === assignmentId);
  const withStatus = (status: string) => cells.filter((cell) => cell.status === status).length;
  const [oldGrades, newGrades] = [gradeSentences(before), gradeSentences(after)];
  return {
    assignmentId,
    assignmentName: assignment.name,
    countedRemoved: cells.filter((cell) => isCounted(cell, missingCountsAsZero)).length,
    notCounted: {
      excused: withStatus('excused'),
      notAssessed: withStatus('not-assessed'),
      missingExcluded: missingCountsAsZero ? 0 : withStatus('missing'),
    },
    changes: before.students.flatMap((student) => {
      const [was, becomes] = [oldGrades.get(student.id), newGrades.get(student.id)];
      if (!was || !becomes || was === becomes) return [];
      return [
        { studentId: student.id, studentName: names.get(student.id) ?? '', before: was, after: becomes },
      ];
    }),
    studentsChecked: before.students.length,
  };
}

const gradeSentences = (grid: GradeGridData) =>
  new Map(grid.studentGrades.map(({ studentId, rendered }) => [studentId, describeGrade(rendered)]));
