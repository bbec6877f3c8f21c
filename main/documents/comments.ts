import { randomUUID } from 'node:crypto';
import type { CommentKind } from '#shared/documents/kinds';
import type { ReportComment } from '#shared/documents/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { CommentError } from './error';

/**
 * Stores the comments that the teacher writes for report cards and progress reports. The program never writes one itself.
 */

const COLUMNS = `id, student_id AS studentId, grading_period_id AS gradingPeriodId, kind, body, status,
  updated_at AS updatedAt`;

interface TypedComment {
  studentId: string;
  gradingPeriodId: string;
  yearId: string;
  kind: CommentKind;
  /** Empty if the teacher has cleared the text. The printed comment is then empty, too. */
  body: string;
}

/** Replaces the earlier text. If the comment was final, it is a draft again. */
export function saveComment(db: Db, comment: TypedComment): ReportComment {
  assertYearOpen(db, comment.yearId);
  return sql<ReportComment>(
    db,
    `INSERT INTO report_comment
       (id, student_id, grading_period_id, year_id, kind, body, status, created_at, updated_at)
     VALUES (:id, :studentId, :gradingPeriodId, :yearId, :kind, :body, 'draft', :now, :now)
     ON CONFLICT (student_id, grading_period_id, kind)
       DO UPDATE SET body = excluded.body, status = 'draft', updated_at = excluded.updated_at
     RETURNING ${COLUMNS}`,
  ).get({
    ...comment,
    id: randomUUID(),
    studentId: resolveCanonical(db, comment.studentId),
    now: nowIso(),
  }) as ReportComment;
}

export function getComment(
  db: Db,
  studentId: string,
  gradingPeriodId: string,
  kind: CommentKind,
): ReportComment | undefined {
  return sql<ReportComment>(
    db,
    `SELECT ${COLUMNS} FROM report_comment WHERE student_id = ? AND grading_period_id = ? AND kind = ?`,
  ).get(resolveCanonical(db, studentId), gradingPeriodId, kind);
}

export const getById = (db: Db, id: string): ReportComment | undefined =>
  sql<ReportComment>(db, `SELECT ${COLUMNS} FROM report_comment WHERE id = ?`).get(id);

/** Returns all comments about a child in one school year, as the table `year_snapshot` would store them. */
export const commentsForSnapshot = (db: Db, studentId: string, yearId: string) =>
  sql<Pick<ReportComment, 'gradingPeriodId' | 'kind' | 'body' | 'status'>>(
    db,
    `SELECT grading_period_id AS gradingPeriodId, kind, body, status FROM report_comment
     WHERE student_id = ? AND year_id = ? ORDER BY grading_period_id, kind`,
  ).all(resolveCanonical(db, studentId), yearId);

/** Sorted by the time of the last change, the oldest first. */
export function listComments(db: Db, gradingPeriodId: string, kind: CommentKind): ReportComment[] {
  return sql<ReportComment>(
    db,
    `SELECT ${COLUMNS} FROM report_comment WHERE grading_period_id = ? AND kind = ? ORDER BY updated_at, rowid`,
  ).all(gradingPeriodId, kind);
}

/** Marks that the comment has gone out to the family. It can still be changed. */
export function finaliseComment(db: Db, id: string): ReportComment {
  const comment = sql<ReportComment>(
    db,
    `UPDATE report_comment SET status = 'final', updated_at = ? WHERE id = ? RETURNING ${COLUMNS}`,
  ).get(nowIso(), id);
  if (!comment) throw new CommentError('That comment is not on file.');
  return comment;
}
