import { randomUUID } from 'node:crypto';
import { divergesFromIssued } from '#shared/grades/scales';
import { longDate } from '#shared/text/dates';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { aliasSetFor } from '../roster';
import { studentPeriodGrade } from './compute';
import { IssuanceError } from './error';
import { readScale } from './store';

/**
 * A record says which grade a family received, so it is written once and never changes. A correction is a new record that
 * supersedes it. If the child's record is merged into another one, issued grades stay under the old id. So queries use all
 * ids of the child.
 */

export interface IssuanceRecord {
  id: string;
  student_id: string;
  subject_id: string;
  grading_period_id: string;
  year_id: string;
  /** The percent as it was shown, such as "91.5". */
  computed_value: string;
  scale_rendering: string;
  comment: string | null;
  document_ref: string | null;
  issued_at: string;
  supersedes_id: string | null;
}

const COLUMNS = `id, student_id, subject_id, grading_period_id, year_id, computed_value, scale_rendering, comment,
                 document_ref, issued_at, supersedes_id`;

export interface Issue {
  studentId: string;
  subjectId: string;
  gradingPeriodId: string;
  yearId: string;
  comment?: string;
  documentRef?: string;
  supersedesId?: string;
}

export function issueGrade(db: Db, issue: Issue): IssuanceRecord {
  const { studentId, subjectId, gradingPeriodId, yearId, comment, documentRef, supersedesId } = issue;
  const { rendered } = studentPeriodGrade(db, subjectId, studentId, gradingPeriodId);
  if (rendered.percentText === null) {
    throw new IssuanceError(
      'There is no grade to issue for this subject and period yet. A blank grade is not a zero, so Orvane will not record one.',
    );
  }
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO issuance_record (${COLUMNS}, created_at)
     VALUES (:id, :studentId, :subjectId, :gradingPeriodId, :yearId, :value, :label, :comment, :documentRef,
             :now, :supersedesId, :now)`,
  ).run({
    id,
    studentId,
    subjectId,
    gradingPeriodId,
    yearId,
    value: rendered.percentText,
    label: rendered.label ?? '',
    comment: comment ?? null,
    documentRef: documentRef ?? null,
    supersedesId: supersedesId ?? null,
    now: nowIso(),
  });
  return getIssuance(db, id) as IssuanceRecord;
}

export function getIssuance(db: Db, recordId: string): IssuanceRecord | undefined {
  return sql<IssuanceRecord>(db, `SELECT ${COLUMNS} FROM issuance_record WHERE id = ?`).get(recordId);
}

/** Everything that was issued to the child for the subject and period, newest first. */
export function issuanceChain(
  db: Db,
  studentId: string,
  subjectId: string,
  gradingPeriodId: string,
): IssuanceRecord[] {
  return sql<IssuanceRecord>(
    db,
    `SELECT ${COLUMNS} FROM issuance_record
     WHERE student_id IN (SELECT value FROM json_each(?)) AND subject_id = ? AND grading_period_id = ?
     ORDER BY rowid DESC`,
  ).all(JSON.stringify(aliasSetFor(db, studentId)), subjectId, gradingPeriodId);
}

export function latestIssuance(
  db: Db,
  studentId: string,
  subjectId: string,
  gradingPeriodId: string,
): IssuanceRecord | undefined {
  return issuanceChain(db, studentId, subjectId, gradingPeriodId)[0];
}

interface Divergence {
  diverges: boolean;
  issued: string | null;
  live: string | null;
  issuedAt: string | null;
  /** The text of the badge that marks a difference, or null. */
  label: string | null;
}

/**
 * Compares today's grade with the one that the family received, and changes nothing (rule G16 in `shared/grades/math.ts`).
 */
export function divergence(
  db: Db,
  studentId: string,
  subjectId: string,
  gradingPeriodId: string,
): Divergence {
  const latest = latestIssuance(db, studentId, subjectId, gradingPeriodId);
  if (!latest) return { diverges: false, issued: null, live: null, issuedAt: null, label: null };
  const { period, rendered } = studentPeriodGrade(db, subjectId, studentId, gradingPeriodId);
  const diverges = divergesFromIssued(period.grade, readScale(db, subjectId), {
    percentText: latest.computed_value,
    label: latest.scale_rendering,
  });
  const gradingPeriod = sql<{ label: string }>(db, 'SELECT label FROM grading_period WHERE id = ?').get(
    gradingPeriodId,
  );
  return {
    diverges,
    issued: latest.computed_value,
    live: rendered.percentText,
    issuedAt: latest.issued_at,
    label: diverges ? `differs from issued ${gradingPeriod?.label ?? 'period'} record` : null,
  };
}

/** Issues the current grade as a correction of an earlier record. */
export function reissue(
  db: Db,
  recordId: string,
  changes: Pick<Issue, 'comment' | 'documentRef'> = {},
): IssuanceRecord {
  const record = getIssuance(db, recordId);
  if (!record) throw new IssuanceError('The record being corrected no longer exists.');
  if (sql(db, 'SELECT 1 FROM issuance_record WHERE supersedes_id = ?').get(recordId)) {
    throw new IssuanceError('That record has already been corrected. Correct the most recent copy instead.');
  }
  return issueGrade(db, {
    ...changes,
    studentId: record.student_id,
    subjectId: record.subject_id,
    gradingPeriodId: record.grading_period_id,
    yearId: record.year_id,
    supersedesId: record.id,
  });
}

/** Returns the line at the top of a corrected report card. The argument is the record that it replaces. */
export function correctedCopyLine({ issued_at }: Pick<IssuanceRecord, 'issued_at'>): string {
  return `Corrected copy — replaces ${longDate(issued_at) || issued_at}`;
}

/** Issues the child's grade in every subject. Returns the reason for each subject that was skipped. */
export function issuePeriodForStudent(
  db: Db,
  studentId: string,
  gradingPeriodId: string,
  yearId: string,
  documentRef?: string,
): { issued: IssuanceRecord[]; skipped: { subjectId: string; reason: string }[] } {
  const subjects = sql<{ id: string }>(
    db,
    `SELECT id FROM subject WHERE active = 1 AND section_id IN
       (SELECT section_id FROM enrollment WHERE student_id = ? AND year_id = ? AND voided_at IS NULL)
     ORDER BY sort, name`,
  ).all(studentId, yearId);
  return inTransaction(db, () => {
    const issued: IssuanceRecord[] = [];
    const skipped: { subjectId: string; reason: string }[] = [];
    for (const { id: subjectId } of subjects) {
      try {
        const issue = { studentId, subjectId, gradingPeriodId, yearId };
        issued.push(issueGrade(db, documentRef === undefined ? issue : { ...issue, documentRef }));
      } catch (error) {
        skipped.push({ subjectId, reason: error instanceof Error ? error.message : String(error) });
      }
    }
    return { issued, skipped };
  });
}
