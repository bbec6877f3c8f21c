import { randomUUID } from 'node:crypto';
import { IMPORT_FIELD_LABELS } from '#shared/roster/csv-import';
import type { Student } from '#shared/roster/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { resolveCanonical } from './aliases';
import { RosterError } from './error';

/** With the name of the table, so that they can be used in a join. */
export const STUDENT_COLUMNS = `student.id, student.first_name, student.last_name, student.preferred_name,
  student.pronunciation, student.date_of_birth, student.gender, student.school_id, student.notes_to_self,
  student.photo_blob_id, student.active`;

/** The details that the teacher types, each with its label on the screens and its greatest length. */
const DETAILS = {
  first_name: { label: IMPORT_FIELD_LABELS.first_name, longest: 120 },
  last_name: { label: IMPORT_FIELD_LABELS.last_name, longest: 200 },
  preferred_name: { label: IMPORT_FIELD_LABELS.preferred_name, longest: 200 },
  pronunciation: { label: IMPORT_FIELD_LABELS.pronunciation, longest: 200 },
  date_of_birth: { label: IMPORT_FIELD_LABELS.date_of_birth, longest: 200 },
  gender: { label: IMPORT_FIELD_LABELS.gender, longest: 200 },
  school_id: { label: IMPORT_FIELD_LABELS.school_id, longest: 200 },
  notes_to_self: { label: 'Notes to self', longest: 8000 },
};
type Detail = keyof typeof DETAILS;
const DETAIL_FIELDS = Object.keys(DETAILS) as Detail[];

export type StudentDetails = { [K in Detail]?: string | null };

/** If the record was merged into another one, returns the surviving record. Also finds removed students. */
export function getStudent(db: Db, studentId: string): Student | undefined {
  return sql<Student>(db, `SELECT ${STUDENT_COLUMNS} FROM student WHERE id = ?`).get(
    resolveCanonical(db, studentId),
  );
}

/** Returns exactly these records, by id, even if they were removed or merged into another one. */
export function studentRecords(db: Db, studentIds: string[]): Map<string, Student> {
  const students = sql<Student>(
    db,
    `SELECT ${STUDENT_COLUMNS} FROM student WHERE id IN (SELECT value FROM json_each(?))`,
  ).all(JSON.stringify(studentIds));
  return new Map(students.map((student) => [student.id, student]));
}

export function createStudent(db: Db, details: StudentDetails): Student {
  const id = randomUUID();
  const stored = Object.fromEntries(
    DETAIL_FIELDS.map((field) => [field, storedDetail(field, details[field])]),
  );
  sql(
    db,
    `INSERT INTO student (id, first_name, last_name, preferred_name, pronunciation, date_of_birth, gender,
                          school_id, notes_to_self, created_at, updated_at)
     VALUES (:id, :first_name, :last_name, :preferred_name, :pronunciation, :date_of_birth, :gender,
             :school_id, :notes_to_self, :now, :now)`,
  ).run({
    ...stored,
    // A new student's birthday and notes are stored as typed. Only an edit trims them like the other details.
    date_of_birth: details.date_of_birth || null,
    notes_to_self: details.notes_to_self || null,
    id,
    now: nowIso(),
  });
  return getStudent(db, id) as Student;
}

/** Changes only the details that are in `changes`. */
export function updateStudent(db: Db, studentId: string, changes: StudentDetails): Student | undefined {
  const changed = DETAIL_FIELDS.filter((field) => Object.hasOwn(changes, field));
  if (changed.length > 0) {
    const stored = Object.fromEntries(changed.map((field) => [field, storedDetail(field, changes[field])]));
    const assignments = changed.map((field) => `${field} = :${field}`).join(', ');
    sql(db, `UPDATE student SET ${assignments}, updated_at = :now WHERE id = :studentId`).run({
      ...stored,
      now: nowIso(),
      studentId: resolveCanonical(db, studentId),
    });
  }
  return getStudent(db, studentId);
}

/** Checks the value and trims it. The IPC channel has checked only the names of the fields. */
function storedDetail(field: Detail, value: unknown): string | null {
  const { label, longest } = DETAILS[field];
  const typed = value ?? '';
  if (typeof typed !== 'string') throw new RosterError(`${label} has to be text.`);
  if (typed.length > longest)
    throw new RosterError(`${label} is too long. It can have up to ${longest} characters.`);
  // In text pasted from some PDFs, an accent is a separate character after its letter. NFC joins the two.
  const text = typed.normalize('NFC').trim();
  if (field === 'first_name' && text === '') throw new RosterError('A student needs at least a first name.');
  return text === '' && field !== 'last_name' ? null : text;
}

export function setPhoto(db: Db, studentId: string, blobId: string | null): void {
  sql(db, 'UPDATE student SET photo_blob_id = :blobId, updated_at = :now WHERE id = :studentId').run({
    blobId,
    now: nowIso(),
    studentId,
  });
}
