import { goesBy, type StudentName } from '#shared/roster/names';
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
