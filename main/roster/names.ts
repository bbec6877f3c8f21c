import { displayNames, goesBy, legalName, type StudentName, toldApart } from '#shared/roster/names';
import { type Db, sql } from '../db/sql';

/** The names of these children, removed and merged-away records included. */
export function studentNames(db: Db, studentIds: string[]): Map<string, StudentName> {
  const students = sql<StudentName & { id: string }>(
    db,
    `SELECT id, first_name, last_name, preferred_name FROM student
     WHERE id IN (SELECT value FROM json_each(?))`,
  ).all(JSON.stringify(studentIds));
  return new Map(students.map((student) => [student.id, student]));
}

/** What the class calls each of them; nothing for an id that is not on file. */
export function goesByNames(db: Db, studentIds: string[]): (studentId: string) => string {
  const names = studentNames(db, studentIds);
  return (studentId) => {
    const student = names.get(studentId);
    return student ? goesBy(student) : '';
  };
}

/**
 * The same, told apart from everybody in the classes of that year: a list may show one Emma alone, and the other one is in
 * the room.
 */
export function namesInYear(db: Db, yearId: string, studentIds: string[]): (studentId: string) => string {
  const children = childrenOfYear(db, yearId, studentIds);
  const called = toldApart(
    children.map((child) => ({ id: child.id, goesBy: goesBy(child), fullName: legalName(child) })),
  );
  const names = new Map(children.map(({ id }, index) => [id, called[index]]));
  return (studentId) => names.get(studentId) ?? '';
}

/** The same for a list with last names. */
export function displayNamesInYear(
  db: Db,
  yearId: string,
  studentIds: string[],
): (studentId: string) => string {
  const names = displayNames(childrenOfYear(db, yearId, studentIds));
  return (studentId) => names.get(studentId) ?? '';
}

const childrenOfYear = (db: Db, yearId: string, studentIds: string[]) =>
  sql<StudentName & { id: string }>(
    db,
    `SELECT id, first_name, last_name, preferred_name FROM student
     WHERE id IN (SELECT value FROM json_each(:studentIds)) OR (voided_at IS NULL AND id IN
       (SELECT student_id FROM enrollment WHERE year_id = :yearId AND voided_at IS NULL))`,
  ).all({ yearId, studentIds: JSON.stringify(studentIds) });
