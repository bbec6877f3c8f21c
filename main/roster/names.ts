import {
  displayNames,
  goesBy,
  legalName,
  legalNames,
  type StudentName,
  toldApart,
} from '#shared/roster/names';
import { type Db, sql } from '../db/sql';

/** Returns the names by student id, also those of removed and merged records. */
export function studentNames(db: Db, studentIds: string[]): Map<string, StudentName> {
  const students = sql<StudentName & { id: string }>(
    db,
    `SELECT id, first_name, last_name, preferred_name FROM student
     WHERE id IN (SELECT value FROM json_each(?))`,
  ).all(JSON.stringify(studentIds));
  return new Map(students.map((student) => [student.id, student]));
}

/** Returns a function that gives the name by which a child goes in class, or an empty text for an unknown id. */
export function goesByNames(db: Db, studentIds: string[]): (studentId: string) => string {
  const names = studentNames(db, studentIds);
  return (studentId) => {
    const student = names.get(studentId);
    return student ? goesBy(student) : '';
  };
}

/**
 * Like `goesByNames`, but the name is longer if another child in the classes of that year goes by the same one. That child
 * may be missing in `studentIds`: a list can show one Emma alone while the other one sits in the room.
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

/** Like `namesInYear`, for the school year of a class. */
export function namesInClass(db: Db, sectionId: string, studentIds: string[]): (studentId: string) => string {
  const section = sql<{ yearId: string }>(db, 'SELECT year_id AS yearId FROM section WHERE id = ?').get(
    sectionId,
  );
  return namesInYear(db, section?.yearId ?? '', studentIds);
}

/** Like `namesInYear`, for a list that shows last names. */
export function displayNamesInYear(
  db: Db,
  yearId: string,
  studentIds: string[],
): (studentId: string) => string {
  const names = displayNames(childrenOfYear(db, yearId, studentIds));
  return (studentId) => names.get(studentId) ?? '';
}

/** Like `namesInYear`, for a paper that shows the legal name next to the name that the class uses. */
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

/**
 * Adds the class to children with the same legal name, for a list that has children of several classes. It is the class that
 * the child was in last, and a homeroom rather than another class.
 */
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
