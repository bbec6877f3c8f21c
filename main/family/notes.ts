import { randomUUID } from 'node:crypto';
import type { FamilyNote } from '#shared/family/replies';
import { nowIso } from '#shared/time';
import { voidRow } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { resolveCanonical, rowsByChild } from '../roster';
import { FamilyError } from './error';

type Row = Omit<FamilyNote, 'isCustody'> & { isCustody: 0 | 1 };

/** Sorted with custody notes first, and newer notes before older ones. */
function notesOf(db: Db, studentIds: string[]): (studentId: string) => FamilyNote[] {
  const rows = rowsByChild<Row>(
    db,
    studentIds,
    `SELECT student_id AS owner, id, body, severity, is_custody AS isCustody FROM family_note
     WHERE student_id IN (SELECT value FROM json_each(?)) AND voided_at IS NULL
     ORDER BY is_custody DESC, created_at DESC, rowid DESC`,
  );
  return (studentId) => rows(studentId).map((row) => ({ ...row, isCustody: row.isCustody === 1 }));
}

export function listFamilyNotes(db: Db, studentId: string): FamilyNote[] {
  return notesOf(db, [studentId])(studentId);
}

/** Returns whether each child has a custody note. Documents print only this, and never the note itself. */
export function custodyFlagsOf(db: Db, studentIds: string[]): (studentId: string) => boolean {
  const notes = notesOf(db, studentIds);
  return (studentId) => notes(studentId).some(({ isCustody }) => isCustody);
}

export function hasCustodyFlag(db: Db, studentId: string): boolean {
  return custodyFlagsOf(db, [studentId])(studentId);
}

export function addFamilyNote(
  db: Db,
  input: Pick<FamilyNote, 'body'> & Partial<FamilyNote> & { studentId: string },
): FamilyNote {
  const { severity = 'info', isCustody = false } = input;
  const body = input.body.trim();
  if (!body) throw new FamilyError('A note needs some text.');
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO family_note (id, student_id, body, severity, is_custody, created_at, updated_at)
     VALUES (:id, :studentId, :body, :severity, :isCustody, :now, :now)`,
  ).run({
    id,
    studentId: resolveCanonical(db, input.studentId),
    body,
    severity,
    isCustody: Number(isCustody),
    now: nowIso(),
  });
  return { id, body, severity, isCustody };
}

export function voidFamilyNote(db: Db, noteId: string, reason: string): void {
  if (!reason.trim()) throw new FamilyError('Removing a note needs a reason.');
  voidRow(db, 'family_note', noteId, reason);
}
