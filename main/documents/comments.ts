import { randomUUID } from 'node:crypto';
import type { CommentKind } from '#shared/documents/kinds';
import type { ReportComment } from '#shared/documents/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { CommentError } from './error';

/** What the teacher writes on report cards and progress reports. The program never writes any of it. */

const COLUMNS = `id, student_id AS studentId, grading_period_id AS gradingPeriodId, kind, body, status,
  updated_at AS updatedAt`;

interface TypedComment {
  studentId: string;
  gradingPeriodId: string;
  yearId: string;
  kind: CommentKind;
  /** Empty when she cleared the box: then the paper has an empty one, too. */
  body: string;
}

/** The text as it stands now. One that had gone out is a draft again. */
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

/** All that was written about a child in a year, as a record of that year would keep it. */
export const commentsForSnapshot = (db: Db, studentId: string, yearId: string) =>
  sql<Pick<ReportComment, 'gradingPeriodId' | 'kind' | 'body' | 'status'>>(
    db,
    `SELECT grading_period_id AS gradingPeriodId, kind, body, status FROM report_comment
     WHERE student_id = ? AND year_id = ? ORDER BY grading_period_id, kind`,
  ).all(resolveCanonical(db, studentId), yearId);

/** The one written longest ago first. */
export function listComments(db: Db, gradingPeriodId: string, kind: CommentKind): ReportComment[] {
  return sql<ReportComment>(
    db,
    `SELECT ${COLUMNS} FROM report_comment WHERE grading_period_id = ? AND kind = ? ORDER BY updated_at, rowid`,
  ).all(gradingPeriodId, kind);
}

/** Marks that it went out. It can still be rewritten. */
export function finaliseComment(db: Db, id: string): ReportComment {
  const comment = sql<ReportComment>(
    db,
    `UPDATE report_comment SET status = 'final', updated_at = ? WHERE id = ? RETURNING ${COLUMNS}`,
  ).get(nowIso(), id);
  if (!comment) throw new CommentError('That comment is not on file.');
  return comment;
}
