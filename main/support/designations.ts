import { randomUUID } from 'node:crypto';
import type { SupportDesignation } from '#shared/support/replies';
import { hasSupportMarker } from '#shared/support/rules';
import { nowIso } from '#shared/time';
import { voidRow, withChanges } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { resolveCanonical, rowsByChild } from '../roster';
import { SupportError } from './error';

const COLUMNS = `id, student_id AS studentId, kind, label, rti_tier AS rtiTier, case_manager AS caseManager, provider,
  review_date AS reviewDate, renewal_date AS renewalDate, note`;

/** The fields that can be corrected. The kind and the year of a designation never change. */
type Details = Omit<SupportDesignation, 'id' | 'studentId' | 'kind'>;

const NO_DETAILS: Details = {
  label: null,
  rtiTier: null,
  caseManager: null,
  provider: null,
  reviewDate: null,
  renewalDate: null,
  note: null,
};

/** Returns the designations of all years: each one counts until the teacher takes it off. */
export const designationsOf = (db: Db, studentIds: string[]) =>
  rowsByChild<SupportDesignation>(
    db,
    studentIds,
    `SELECT student_id AS owner, ${COLUMNS} FROM support_designation
     WHERE student_id IN (SELECT value FROM json_each(?)) AND voided_at IS NULL ORDER BY kind, rowid`,
  );

export function listDesignations(db: Db, studentId: string): SupportDesignation[] {
  return designationsOf(db, [studentId])(studentId);
}

/** Tells only whether the child has a support plan, and nothing about it. */
export function supportMarker(db: Db, studentId: string): boolean {
  return hasSupportMarker(listDesignations(db, studentId).length);
}

export function addDesignation(
  db: Db,
  input: Pick<SupportDesignation, 'studentId' | 'kind'> & { yearId: string } & Partial<Details>,
): SupportDesignation {
  const { studentId, yearId, kind, ...details } = input;
  assertYearOpen(db, yearId);
  if (kind === 'rti' && !details.rtiTier)
    throw new SupportError('An RTI designation needs a tier of 1, 2 or 3.');
  if (kind === 'other' && !details.label?.trim())
    throw new SupportError('An "other" designation needs a label.');
  return sql<SupportDesignation>(
    db,
    `INSERT INTO support_designation (id, student_id, year_id, kind, label, rti_tier, case_manager, provider,
                                      review_date, renewal_date, note, created_at, updated_at)
     VALUES (:id, :studentId, :yearId, :kind, :label, :rtiTier, :caseManager, :provider,
             :reviewDate, :renewalDate, :note, :now, :now)
     RETURNING ${COLUMNS}`,
  ).get({
    ...withChanges(NO_DETAILS, { ...details, rtiTier: kind === 'rti' ? details.rtiTier : null }),
    id: randomUUID(),
    studentId: resolveCanonical(db, studentId),
    yearId,
    kind,
    now: nowIso(),
  }) as SupportDesignation;
}

/** Overwrites the designation and keeps no history: a designation is a setting, not a record of a day. */
export function updateDesignation(db: Db, id: string, changes: Partial<Details>): SupportDesignation {
  const stored = sql<SupportDesignation>(
    db,
    `SELECT ${COLUMNS} FROM support_designation WHERE id = ? AND voided_at IS NULL`,
  ).get(id);
  if (!stored) throw new SupportError('That designation no longer exists.');
  const designation = withChanges(stored, changes);
  if (stored.kind !== 'rti') designation.rtiTier = null;
  sql(
    db,
    `UPDATE support_designation
     SET label = :label, rti_tier = :rtiTier, case_manager = :caseManager, provider = :provider,
         review_date = :reviewDate, renewal_date = :renewalDate, note = :note, updated_at = :now
     WHERE id = :id`,
  ).run({ ...designation, now: nowIso() });
  return designation;
}

export function voidDesignation(db: Db, id: string, reason: string): void {
  if (!reason.trim()) throw new SupportError('Removing a designation needs a reason.');
  voidRow(db, 'support_designation', id, reason);
}
