import { randomUUID } from 'node:crypto';
import type { DayEvent } from '#shared/schedule/day';
import type { EventKind } from '#shared/schedule/kinds';
import { nowIso } from '#shared/time';
import { voidRow } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { ScheduleError } from './error';

/** Reads and writes events, such as an assembly. An event is shown on its day, but does not change the timetable. */

interface NewEvent {
  date: string;
  kind: EventKind;
  title: string;
  /** An event of the whole day has neither `startTime` nor `endTime`. */
  startTime?: string | null;
  endTime?: string | null;
  sectionId?: string | null;
  note?: string | null;
}

export function addEvent(db: Db, yearId: string, event: NewEvent): string {
  assertYearOpen(db, yearId, event.date);
  const { date, kind, startTime = null, endTime = null, sectionId = null, note = null } = event;
  const title = event.title.trim();
  if (!title) throw new ScheduleError('An event needs a title.');
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO schedule_event (id, year_id, day_date, kind, title, start_time, end_time, section_id, note,
                                 created_at, updated_at)
     VALUES (:id, :yearId, :date, :kind, :title, :startTime, :endTime, :sectionId, :note, :now, :now)`,
  ).run({ id, yearId, date, kind, title, startTime, endTime, sectionId, note, now: nowIso() });
  return id;
}

export function voidEvent(db: Db, eventId: string, reason: string): void {
  if (!reason.trim()) throw new ScheduleError('Removing an event needs a reason.');
  voidRow(db, 'schedule_event', eventId, reason);
}

/** Sorted by date and start time. On each date, events of the whole day come first. */
export function listEvents(db: Db, yearId: string, from: string, to: string): DayEvent[] {
  return sql<DayEvent>(
    db,
    `SELECT id, title, kind, start_time AS start, end_time AS "end", section_id AS sectionId, day_date AS date
     FROM schedule_event WHERE year_id = ? AND day_date BETWEEN ? AND ? AND voided_at IS NULL
     ORDER BY day_date, COALESCE(start_time, '00:00'), title`,
  ).all(yearId, from, to);
}
