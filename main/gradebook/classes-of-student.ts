import { type Db, sql } from '../db/sql';

/**
 * Returns all classes in which the child was enrolled in that year, also classes that the child has left or that were
 * removed.
 */
export function classesOfStudent(
  db: Db,
  studentIds: string[],
  yearId: string,
): { id: string; name: string }[] {
  return sql<{ id: string; name: string }>(
    db,
    `SELECT id, name FROM section WHERE id IN
       (SELECT section_id FROM enrollment
        WHERE year_id = ? AND voided_at IS NULL AND student_id IN (SELECT value FROM json_each(?)))
     ORDER BY sort, name`,
  ).all(yearId, JSON.stringify(studentIds));
}
