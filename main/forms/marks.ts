import { randomUUID } from 'node:crypto';
import type { FormStatus } from '#shared/forms/kinds';
import type { FormEntry } from '#shared/forms/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { FormsError } from './error';
import { formRoster, owingList } from './lists';
import { requireForm } from './records';

/** Stores, for each child, whether a form has been returned. */

/**
 * If the child is not on the form's list, stores the mark and then throws. The mark counts once the child's enrollment dates
 * are corrected.
 */
export function setStatus(
  db: Db,
  formId: string,
  studentId: string,
  status: FormStatus,
  at?: string,
): FormEntry {
  assertYearOpen(db, requireForm(db, formId).yearId);
  const child = resolveCanonical(db, studentId);
  writeMark(db, formId, child, status, at);
  const entry = formRoster(db, formId).find((listed) => listed.studentId === child);
  if (!entry) throw new FormsError('That child is not on this form’s class list for the dates it covers.');
  return entry;
}

/** Marks the form as returned for everybody who still owes it. Returns the number of these children. */
export function markAllReturned(db: Db, formId: string, at?: string): number {
  const form = requireForm(db, formId);
  assertYearOpen(db, form.yearId);
  const owing = owingList(db, form);
  inTransaction(db, () => {
    for (const { id } of owing) writeMark(db, formId, id, 'returned', at);
  });
  return owing.length;
}

function writeMark(db: Db, formId: string, studentId: string, status: FormStatus, at?: string): void {
  const now = nowIso();
  sql(
    db,
    `INSERT INTO form_status (id, form_id, student_id, status, changed_at, created_at, updated_at)
     VALUES (:id, :formId, :studentId, :status, :changedAt, :now, :now)
     ON CONFLICT (form_id, student_id) DO UPDATE
     SET status = excluded.status, changed_at = excluded.changed_at, updated_at = excluded.updated_at`,
  ).run({ id: randomUUID(), formId, studentId, status, changedAt: at ?? now, now });
}
