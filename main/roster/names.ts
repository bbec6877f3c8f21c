import {
  displayNames,
  goesBy,
  legalName,
  legalNames,
  type StudentName,
  toldApart,
} from '#shared/roster/names';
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
    children.map((child) => ({
      ...{ id: child.id, section: child.section },
      ...{ goesBy: goesBy(child), fullName: legalName(child) },
    })),
  );
  const names = new Map(children.map(({ id }, index) => [id, called[index]]));
  return (studentId) => names.get(studentId) ?? '';
}

/** The same for what concerns one class. */
export function namesInClass(db: Db, sectionId: string, studentIds: string[]): (studentId: string) => string {
  const section = sql<{ yearId: string }>(db, 'SELECT year_id AS yearId FROM section WHERE id = ?').get(
    sectionId,
  );
  return namesInYear(db, section?.yearId ?? '', studentIds);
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

/** The same for a paper that has the legal name beside the one the class uses. */
export const legalNamesInYear = (
  db: Db,
  yearId: string,
  studentIds: string[],
): ((studentId: string) => string) => legalNames(childrenOfYear(db, yearId, studentIds));

const childrenOfYear = (db: Db, yearId: string, studentIds: string[]) =>
  withSections(
    db,
    sql<StudentName & { id: string }>(
      db,
      `SELECT id, first_name, last_name, preferred_name FROM student
       WHERE id IN (SELECT value FROM json_each(:studentIds)) OR (voided_at IS NULL AND id IN
         (SELECT student_id FROM enrollment WHERE year_id = :yearId AND voided_at IS NULL))`,
    ).all({ yearId, studentIds: JSON.stringify(studentIds) }),
  );

/** For a list that holds more than one class: each namesake with the class they were in last, a homeroom before others. */
export function withSections<Child extends StudentName & { id: string }>(
  db: Db,
  children: readonly Child[],
): (Child & { section?: string })[] {
  const called = new Map<string, number>();
  for (const child of children) called.set(legalName(child), (called.get(legalName(child)) ?? 0) + 1);
  const namesakes = children.filter((child) => (called.get(legalName(child)) ?? 0) > 1);
  if (namesakes.length === 0) return [...children];
  const classes = sql<{ id: string; section: string }>(
    db,
    `SELECT student_id AS id, section.name AS section
     FROM enrollment JOIN section ON section.id = section_id JOIN school_year ON school_year.id = section.year_id
     WHERE student_id IN (SELECT value FROM json_each(?)) AND enrollment.voided_at IS NULL AND section.voided_at IS NULL
     ORDER BY start_date, leave_date IS NULL, is_homeroom, section.name DESC`,
  ).all(JSON.stringify(namesakes.map(({ id }) => id)));
  const sectionOf = new Map(classes.map(({ id, section }) => [id, section]));
  return children.map((child) => ({ ...child, section: sectionOf.get(child.id) }));
}
