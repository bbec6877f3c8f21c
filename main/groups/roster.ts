import type { GroupsRosterEntry } from '#shared/groups/replies';
import { goesBy, legalName } from '#shared/roster/names';
import { type Db, sql } from '../db/sql';
import { classListOn } from '../roster';
import { coldCallFreeRanges, isColdCallFree } from './cold-call';

/** Who is in a class on a date, and how each of them stands on that date. All in the order of the class list. */

export const enrolledOn = (db: Db, sectionId: string, date: string): string[] =>
  classListOn(db, sectionId, date).map(({ id }) => id);

/** Whoever is not marked absent: groups are made before the register is taken. */
export function presentOn(db: Db, sectionId: string, date: string): string[] {
  const absent = absentOn(db, sectionId, date);
  return enrolledOn(db, sectionId, date).filter((id) => !absent.has(id));
}

/** A child has one attendance day, whichever class of the year marked it. */
const absentOn = (db: Db, sectionId: string, date: string): ReadonlySet<string> =>
  new Set(
    sql<{ id: string }>(
      db,
      `SELECT COALESCE(canonical_id, student_id) AS id
       FROM attendance_day LEFT JOIN student_alias ON alias_id = student_id
       WHERE year_id = (SELECT year_id FROM section WHERE id = ?) AND day_date = ? AND status = 'absent'`,
    )
      .all(sectionId, date)
      .map(({ id }) => id),
  );

export function groupsRoster(db: Db, sectionId: string, date: string): GroupsRosterEntry[] {
  const absent = absentOn(db, sectionId, date);
  const spared = coldCallFreeRanges(db, sectionId);
  return classListOn(db, sectionId, date).map((student) => ({
    id: student.id,
    goesBy: goesBy(student),
    fullName: legalName(student),
    present: !absent.has(student.id),
    coldCallFree: isColdCallFree(spared, student.id, date),
  }));
}
