import { randomUUID } from 'node:crypto';
import type { Assignment } from '#shared/gradebook/replies';
import { BLANK_SCORE, type ScoredAssignment, type ScoreStatus } from '#shared/grades/math';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../../db/sql';
import { aliasSetFor, aliasSetsFor } from '../../roster';
import { GradebookError } from '../error';
import { listAssignments, ofSubject } from './assignments';
import { assertAssignmentYearOpen } from './guards';

/** If there are neither points nor a status, the cell becomes blank. If `late` is absent, the stored value stays. */
export interface ScoreInput {
  assignmentId: string;
  studentId: string;
  earned?: number | null;
  status?: ScoreStatus | null;
  late?: boolean;
}

interface ScoreRow {
  assignment_id: string;
  student_id: string;
  earned: number | null;
  status: ScoreStatus | null;
  late: 0 | 1;
}

/** The input of the grade rules, together with the stored assignment. */
export interface AssignmentScore extends ScoredAssignment {
  record: Assignment;
}

export function setScore(db: Db, cell: ScoreInput): void {
  assertAssignmentYearOpen(db, cell.assignmentId);
  writeCell(db, cell, nowIso());
}

/** Stores all scores or, if one of them is refused, none. */
export function setScores(db: Db, cells: readonly ScoreInput[]): void {
  inTransaction(db, () => {
    const now = nowIso();
    const open = new Set<string>();
    for (const cell of cells) {
      if (!open.has(cell.assignmentId)) assertAssignmentYearOpen(db, cell.assignmentId);
      open.add(cell.assignmentId);
      writeCell(db, cell, now);
    }
  });
}

function writeCell(db: Db, cell: ScoreInput, now: string): void {
  const { assignmentId, studentId, earned = null, status = null, late } = cell;
  if (earned !== null && status !== null) {
    throw new GradebookError('A cell holds either points or a status, not both.');
  }
  if (earned !== null && earned < 0) throw new GradebookError('A score cannot be negative.');

  if (earned === null && status === null) {
    sql(db, 'DELETE FROM score WHERE assignment_id = ? AND student_id = ?').run(assignmentId, studentId);
    return;
  }
  const lateMark = late === undefined ? null : Number(late);
  sql(
    db,
    `INSERT INTO score (id, assignment_id, student_id, earned, status, late, created_at, updated_at)
     VALUES (?, ?, ?, ?, ?, coalesce(?, 0), ?, ?)
     ON CONFLICT (assignment_id, student_id) DO UPDATE
     SET earned = excluded.earned, status = excluded.status, late = coalesce(?, late), updated_at = excluded.updated_at`,
  ).run(randomUUID(), assignmentId, studentId, earned, status, lateMark, now, now, lateMark);
}

export function toggleLate(db: Db, assignmentId: string, studentId: string): void {
  assertAssignmentYearOpen(db, assignmentId);
  sql(db, 'UPDATE score SET late = 1 - late, updated_at = ? WHERE assignment_id = ? AND student_id = ?').run(
    nowIso(),
    assignmentId,
    studentId,
  );
}

const scoresOf = (
  gradingPeriodId: string,
) => `SELECT score.assignment_id, score.student_id, score.earned, score.status, score.late
  FROM assignment JOIN score ON score.assignment_id = assignment.id
  WHERE ${ofSubject(gradingPeriodId)} AND assignment.voided_at IS NULL`;

/** Returns the scores of all students. `student_id` can be the id of a record that was merged into another one. */
export function listScores(db: Db, subjectId: string, gradingPeriodId = ''): ScoreRow[] {
  return sql<ScoreRow>(db, scoresOf(gradingPeriodId)).all({ subjectId, gradingPeriodId });
}

/** Returns one entry for each assignment, with a blank score if the child has none. */
export function scoredAssignmentsFor(
  db: Db,
  subjectId: string,
  studentId: string,
  gradingPeriodId = '',
): AssignmentScore[] {
  const ids = aliasSetFor(db, studentId);
  const rows = sql<ScoreRow>(
    db,
    `${scoresOf(gradingPeriodId)} AND score.student_id IN (SELECT value FROM json_each(:ids))`,
  ).all({ subjectId, gradingPeriodId, ids: JSON.stringify(ids) });
  return joinScores(listAssignments(db, subjectId, gradingPeriodId), ids, byStudent(rows));
}

/** Like `scoredAssignmentsFor`, for all children of a class at once. Also returns the assignments. */
export function scoredAssignmentsForClass(
  db: Db,
  subjectId: string,
  studentIds: string[],
  gradingPeriodId = '',
): { assignments: Assignment[]; scored: Map<string, AssignmentScore[]> } {
  const assignments = listAssignments(db, subjectId, gradingPeriodId);
  const rows = byStudent(listScores(db, subjectId, gradingPeriodId));
  const aliases = aliasSetsFor(db, studentIds);
  const scored = new Map(
    studentIds.map((id) => [id, joinScores(assignments, aliases.get(id) ?? [id], rows)]),
  );
  return { assignments, scored };
}

function byStudent(rows: ScoreRow[]): Map<string, ScoreRow[]> {
  const students = new Map<string, ScoreRow[]>();
  for (const row of rows) {
    const own = students.get(row.student_id);
    if (own) own.push(row);
    else students.set(row.student_id, [row]);
  }
  return students;
}

/**
 * After a merge, two records of one child can have a score for the same assignment. The surviving record's score counts: its
 * id is the first one in `ids`.
 */
function joinScores(
  assignments: Assignment[],
  ids: string[],
  rows: Map<string, ScoreRow[]>,
): AssignmentScore[] {
  const scores = new Map<string, ScoreRow>();
  for (const id of ids.toReversed()) {
    for (const row of rows.get(id) ?? []) scores.set(row.assignment_id, row);
  }
  return assignments.map((record) => {
    const row = scores.get(record.id);
    return {
      record,
      assignment: {
        id: record.id,
        categoryId: record.category_id,
        pointsPossible: record.points_possible,
      },
      score: row ? { earned: row.earned, status: row.status, late: row.late === 1 } : BLANK_SCORE,
    };
  });
}
