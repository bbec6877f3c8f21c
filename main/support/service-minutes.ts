import { randomUUID } from 'node:crypto';
import type { ServiceMinutes } from '#shared/support/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { resolveCanonical, rowsByChild } from '../roster';
import { SupportError } from './error';

/** Stores the minutes that a support plan grants each week. `main/pullout` stores when a child really leaves the room. */

export const serviceMinutesOf = (db: Db, studentIds: string[]) =>
  rowsByChild<ServiceMinutes>(
    db,
    studentIds,
    `SELECT student_id AS owner, id, label, minutes_per_week AS minutesPerWeek, note FROM service_minutes
     WHERE student_id IN (SELECT value FROM json_each(?)) ORDER BY label, rowid`,
  );

export function listServiceMinutes(db: Db, studentId: string): ServiceMinutes[] {
  return serviceMinutesOf(db, [studentId])(studentId);
}

/** Overwrites the service with the given `id`. Without an `id`, adds a new one. */
export function setServiceMinutes(
  db: Db,
  input: { studentId: string; id?: string; label: string; minutesPerWeek: number; note?: string | null },
): ServiceMinutes {
  const label = input.label.trim();
  if (!label) throw new SupportError('A service needs a label.');
  const line = {
    id: input.id || randomUUID(),
    label,
    minutesPerWeek: input.minutesPerWeek,
    note: input.note ?? null,
  };
  const { changes } = sql(
    db,
    input.id
      ? `UPDATE service_minutes SET label = :label, minutes_per_week = :minutesPerWeek, note = :note, updated_at = :now
         WHERE id = :id`
      : `INSERT INTO service_minutes (id, student_id, label, minutes_per_week, note, created_at, updated_at)
         VALUES (:id, :studentId, :label, :minutesPerWeek, :note, :now, :now)`,
  ).run({ ...line, studentId: resolveCanonical(db, input.studentId), now: nowIso() });
  if (changes === 0) throw new SupportError('That service is no longer on file.');
  return line;
}

export function removeServiceMinutes(db: Db, id: string): void {
  sql(db, 'DELETE FROM service_minutes WHERE id = ?').run(id);
}
