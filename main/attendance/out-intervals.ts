import { randomUUID } from 'node:crypto';
import type { AttendanceDay } from '#shared/attendance/day';
import { isValidTime, nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { resolveCanonical } from '../roster';
import { AttendanceError } from './error';
import { decided, type GivenReason } from './reasons';
import { changeDay } from './revisions';

/**
 * Stores the times when a child was out of the room. The class and the year are not checked here: that was done when the day
 * was marked.
 */

export interface OutIntervalInput extends GivenReason {
  studentId: string;
  date: string;
  departure: string;
  returned?: string | null;
}

export function assertTime(text: string, example: string): void {
  if (!isValidTime(text)) throw new AttendanceError(`"${text}" is not a time. Use HH:MM, like ${example}.`);
}

function assertReturn(returned: string, departure: string): void {
  if (returned < departure) throw new AttendanceError('A student cannot return before they left.');
}

export function addOutInterval(db: Db, interval: OutIntervalInput): AttendanceDay {
  const { date, departure, returned = null } = interval;
  assertTime(departure, '10:40');
  if (returned !== null) {
    assertTime(returned, '13:15');
    assertReturn(returned, departure);
  }
  const studentId = resolveCanonical(db, interval.studentId);
  const day = sql<{ id: string; status: AttendanceDay['status'] }>(
    db,
    'SELECT id, status FROM attendance_day WHERE student_id = ? AND day_date = ?',
  ).get(studentId, date);
  if (!day) throw new AttendanceError('Mark the student present for that day first.');
  if (day.status !== 'present') throw new AttendanceError('An absent student has no leave and return times.');

  return changeDay(db, { studentId, date }, () => {
    sql(
      db,
      `INSERT INTO attendance_out_interval
         (id, attendance_id, departure, returned, reason, excused, note, sort, created_at, updated_at)
       VALUES (:id, :day, :departure, :returned, :reason, :excused, :note,
               (SELECT coalesce(max(sort) + 1, 0) FROM attendance_out_interval
                WHERE attendance_id = :day AND voided_at IS NULL), :now, :now)`,
    ).run({ ...decided(db, interval), id: randomUUID(), day: day.id, departure, returned, now: nowIso() });
  });
}

const findInterval = (db: Db, intervalId: string) =>
  sql<{ studentId: string; date: string; departure: string }>(
    db,
    `SELECT student_id AS studentId, day_date AS date, departure
     FROM attendance_out_interval JOIN attendance_day ON attendance_day.id = attendance_id
     WHERE attendance_out_interval.id = ?`,
  ).get(intervalId);

export function closeOutInterval(db: Db, intervalId: string, returned: string): AttendanceDay {
  assertTime(returned, '13:15');
  const interval = findInterval(db, intervalId);
  if (!interval) throw new AttendanceError('That leave record no longer exists.');
  assertReturn(returned, interval.departure);
  return changeDay(db, interval, () => {
    sql(db, 'UPDATE attendance_out_interval SET returned = ?, updated_at = ? WHERE id = ?').run(
      returned,
      nowIso(),
      intervalId,
    );
  });
}

/**
 * Removes the interval from the day, but keeps it with the reason. If it was removed before, the new reason replaces the old
 * one.
 */
export function removeOutInterval(db: Db, intervalId: string, reason: string): void {
  if (!reason.trim()) throw new AttendanceError('Removing an out-interval needs a reason.');
  const interval = findInterval(db, intervalId);
  if (!interval) return;
  changeDay(db, interval, () => {
    sql(
      db,
      `UPDATE attendance_out_interval SET voided_at = :now, void_reason = :reason, updated_at = :now WHERE id = :id`,
    ).run({ id: intervalId, reason: reason.trim(), now: nowIso() });
  });
}

/** Removes all intervals of a child who is marked absent: a child who was not there cannot have left. */
export function voidOutIntervals(db: Db, studentId: string, date: string): void {
  sql(
    db,
    `UPDATE attendance_out_interval
     SET voided_at = :now, void_reason = 'The child was marked absent for the whole day.', updated_at = :now
     WHERE voided_at IS NULL
       AND attendance_id = (SELECT id FROM attendance_day WHERE student_id = :studentId AND day_date = :date)`,
  ).run({ studentId, date, now: nowIso() });
}
