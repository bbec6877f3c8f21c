import { randomUUID } from 'node:crypto';
import type { MedicalContact } from '#shared/family/replies';
import { nowIso } from '#shared/time';
import { voidRow } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { aliasSetFor, resolveCanonical, rowsByChild } from '../roster';
import { FamilyError } from './error';

const COLUMNS = 'id, kind, name, phone, policy_number AS policyNumber, note';

export const medicalContactsOf = (db: Db, studentIds: string[]) =>
  rowsByChild<MedicalContact>(
    db,
    studentIds,
    `SELECT student_id AS owner, ${COLUMNS} FROM medical_contact
     WHERE student_id IN (SELECT value FROM json_each(?)) AND voided_at IS NULL
     ORDER BY kind, name, rowid`,
  );

export function listMedicalContacts(db: Db, studentId: string): MedicalContact[] {
  return medicalContactsOf(db, [studentId])(studentId);
}

/** Also finds a contact that was removed. */
export const readMedicalContact = (db: Db, id: string): MedicalContact | undefined =>
  sql<MedicalContact>(db, `SELECT ${COLUMNS} FROM medical_contact WHERE id = ?`).get(id);

/** Adds a contact or, if `id` is given, overwrites that one. Details that are not given are cleared. */
export function setMedicalContact(
  db: Db,
  input: Pick<MedicalContact, 'kind' | 'name'> & Partial<MedicalContact> & { studentId: string },
): MedicalContact {
  const { id, kind, phone = null, policyNumber = null, note = null } = input;
  const name = input.name.trim();
  if (!name) throw new FamilyError('A medical contact needs a name.');
  const details = { kind, name, phone, policyNumber, note, now: nowIso() };
  if (!id) {
    return sql<MedicalContact>(
      db,
      `INSERT INTO medical_contact (id, student_id, kind, name, phone, policy_number, note, created_at, updated_at)
       VALUES (:id, :studentId, :kind, :name, :phone, :policyNumber, :note, :now, :now)
       RETURNING ${COLUMNS}`,
    ).get({
      ...details,
      id: randomUUID(),
      studentId: resolveCanonical(db, input.studentId),
    }) as MedicalContact;
  }
  const contact = sql<MedicalContact>(
    db,
    `UPDATE medical_contact
     SET kind = :kind, name = :name, phone = :phone, policy_number = :policyNumber, note = :note, updated_at = :now
     WHERE id = :id AND student_id IN (SELECT value FROM json_each(:ids)) AND voided_at IS NULL
     RETURNING ${COLUMNS}`,
  ).get({ ...details, id, ids: JSON.stringify(aliasSetFor(db, input.studentId)) });
  if (!contact) throw new FamilyError('That medical contact is no longer on file.');
  return contact;
}

export function removeMedicalContact(db: Db, id: string, reason: string): void {
  if (!reason.trim()) throw new FamilyError('Removing a medical contact needs a reason.');
  voidRow(db, 'medical_contact', id, reason);
}
