import type { GroupsRosterEntry } from '#shared/groups/replies';
import { goesBy, legalName } from '#shared/roster/names';
import { type Db, sql } from '../db/sql';
import { classListOn } from '../roster';

/** Who is in a class on a date, and how each of them stands on that date. */
export function groupsRoster(db: Db, sectionId: string, date: string): GroupsRosterEntry[] {
  const childrenOf = (rows: string) =>
    new Set(
      sql<{ id: string }>(
        db,
        `SELECT COALESCE(canonical_id, student_id) AS id
         FROM (SELECT student_id FROM ${rows}) LEFT JOIN student_alias ON alias_id = student_id`,
      )
        .all({ sectionId, date })
        .map(({ id }) => id),
    );
  const absent = childrenOf(
    `attendance_day WHERE section_id = :sectionId AND day_date = :date AND status = 'absent'`,
  );
  const spared = childrenOf(
    `cold_call_free WHERE (section_id IS NULL OR section_id = :sectionId)
       AND from_date <= :date AND (until_date IS NULL OR until_date >= :date)`,
  );
  return classListOn(db, sectionId, date).map((student) => ({
    id: student.id,
    goesBy: goesBy(student),
    fullName: legalName(student),
    present: !absent.has(student.id),
    coldCallFree: spared.has(student.id),
  }));
}
