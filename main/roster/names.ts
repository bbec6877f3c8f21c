import type { StudentName } from '../../shared/roster/names';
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
