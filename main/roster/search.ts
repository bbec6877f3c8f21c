import type { Student } from '#shared/roster/replies';
import { type Db, sql } from '../db/sql';
import { STUDENT_COLUMNS } from './records';

/**
 * Children whose name contains the text, written as the school does or as the class does. The old name of a
 * merged-away record finds the record that survived, once.
 */
export function searchStudents(db: Db, query: string, limit = 20): Student[] {
  if (!query.trim()) return [];
  // Both sides are lowered by the database, which folds a to z only: lowered in code, "Élodie" would not be found.
  const hits = sql<Student>(
    db,
    `SELECT ${STUDENT_COLUMNS}
     FROM student AS named
       LEFT JOIN student_alias ON alias_id = named.id
       JOIN student ON student.id = coalesce(canonical_id, named.id)
     WHERE named.voided_at IS NULL AND student.voided_at IS NULL
       AND instr(lower(named.first_name || ' ' || named.last_name || char(10) ||
                       coalesce(named.preferred_name || ' ' || named.last_name, '')), lower(:query)) > 0
     ORDER BY named.active DESC, named.last_name, named.first_name, named.id
     LIMIT :limit`,
  ).all({ query: query.trim(), limit });
  return [...new Map(hits.map((student) => [student.id, student])).values()];
}
