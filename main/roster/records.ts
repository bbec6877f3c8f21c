import { randomUUID } from 'node:crypto';
import { IMPORT_FIELD_LABELS } from '#shared/roster/csv-import';
import type { Student } from '#shared/roster/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { resolveCanonical } from './aliases';
import { RosterError } from './error';

/** Named with their table, so that they stand in a join as well. */
export const STUDENT_COLUMNS = `student.id, student.first_name, student.last_name, student.preferred_name,
  student.pronunciation, student.date_of_birth, student.gender, student.school_id, student.notes_to_self,
  student.photo_blob_id, student.active`;

/** What a teacher types about a child: each field's name on the screens and its longest text. */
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

/** The surviving record of that id, removed or not. */
export function getStudent(db: Db, studentId: string): Student | undefined {
  return sql<Student>(db, `SELECT ${STUDENT_COLUMNS} FROM student WHERE id = ?`).get(
    resolveCanonical(db, studentId),
  );
}

/** The records of these ids as they are, removed and merged-away ones included. */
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
    // These two are first kept as typed; an edit trims them like the rest.
    date_of_birth: details.date_of_birth || null,
    notes_to_self: details.notes_to_self || null,
    id,
    now: nowIso(),
  });
  return getStudent(db, id) as Student;
}

/** Writes the details that `changes` names and leaves the others as they are. */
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

/** The channel checks only the names of the fields, so their values are checked here. */
function storedDetail(field: Detail, value: unknown): string | null {
  const { label, longest } = DETAILS[field];
  const typed = value ?? '';
  if (typeof typed !== 'string') throw new RosterError(`${label} has to be text.`);
  if (typed.length > longest)
    throw new RosterError(`${label} is too long. It can have up to ${longest} characters.`);
  // Letters pasted from some PDFs have their accents beside them.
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
