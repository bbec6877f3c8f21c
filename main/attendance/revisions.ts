import { randomUUID } from 'node:crypto';
import type { AttendanceDay } from '#shared/attendance/day';
import type { AttendanceRevision } from '#shared/attendance/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { resolveCanonical } from '../roster';
import { getDay } from './days';

/** Changes a child's day. If the register has been taken, the day before the change is kept as a revision. */
export function changeDay(
  db: Db,
  { studentId, date, note }: { studentId: string; date: string; note?: string },
  change: () => void,
): AttendanceDay {
  return inTransaction(db, () => {
    const before = getDay(db, studentId, date);
    change();
    const after = getDay(db, studentId, date) as AttendanceDay;
    if (before?.taken) recordRevision(db, before, after, note);
    return after;
  });
}

const DAY = '(SELECT id FROM attendance_day WHERE student_id = :studentId AND day_date = :date)';

function recordRevision(db: Db, before: AttendanceDay, after: AttendanceDay, note?: string): void {
  sql(
    db,
    `INSERT INTO attendance_revision (id, attendance_id, before_json, after_json, changed_at, note)
     VALUES (:id, ${DAY}, :before, :after, :now, :note)`,
  ).run({
    id: randomUUID(),
    studentId: after.studentId,
    date: after.date,
    before: JSON.stringify(before),
    after: JSON.stringify(after),
    now: nowIso(),
    note: note ?? null,
  });
}

/** The newest revision comes first. */
export function revisionsFor(db: Db, studentId: string, date: string): AttendanceRevision[] {
  return sql<Omit<AttendanceRevision, 'before' | 'after'> & { before: string; after: string }>(
    db,
    `SELECT id, before_json AS before, after_json AS after, changed_at, note
     FROM attendance_revision WHERE attendance_id = ${DAY} ORDER BY changed_at DESC, rowid DESC`,
  )
    .all({ studentId: resolveCanonical(db, studentId), date })
    .map((row) => ({ ...row, before: JSON.parse(row.before), after: JSON.parse(row.after) }));
}
