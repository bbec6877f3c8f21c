import type { GroupsRosterEntry } from '#shared/groups/replies';
import { goesBy, legalName } from '#shared/roster/names';
import { type Db, sql } from '../db/sql';
import { classListOn } from '../roster';
import { coldCallFreeRanges, isColdCallFree } from './cold-call';

/** The children of a class on a date, and whether each one is present and can be called on. Always in class list order. */

export const enrolledOn = (db: Db, sectionId: string, date: string): string[] =>
  classListOn(db, sectionId, date).map(({ id }) => id);

/** A child without a mark counts as present, because groups are made before attendance is taken. */
export function presentOn(db: Db, sectionId: string, date: string): string[] {
  const absent = absentOn(db, sectionId, date);
  return enrolledOn(db, sectionId, date).filter((id) => !absent.has(id));
}

/** Looks at the marks of all classes of the year: a child has only one mark per day, and any class may have set it. */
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
