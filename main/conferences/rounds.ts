import { randomUUID } from 'node:crypto';
import { overlap, type RoundConfig, type Slot } from '#shared/conferences/grid';
import type { Round } from '#shared/conferences/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { ConferenceError } from './error';

type Row = Omit<Round, 'windows' | 'breaks'> & { windows: string; breaks: string };

const rounds = (db: Db, where: string, id: string): Round[] =>
  sql<Row>(
    db,
    `SELECT id, year_id AS yearId, name, from_date AS fromDate, to_date AS toDate, slot_minutes AS slotMinutes,
            buffer_minutes AS bufferMinutes,
            (SELECT json_group_array(json_object('id', id, 'date', day_date, 'start', start_time, 'end', end_time)
                                     ORDER BY day_date, start_time, rowid)
             FROM conference_window WHERE round_id = round.id) AS windows,
            (SELECT json_group_array(json_object('id', id, 'date', day_date, 'start', start_time, 'end', end_time,
                                                 'label', label) ORDER BY day_date, start_time, rowid)
             FROM conference_break WHERE round_id = round.id) AS breaks
     FROM conference_round AS round WHERE ${where} = ? ORDER BY from_date DESC, rowid DESC`,
  )
    .all(id)
    .map((row) => ({ ...row, windows: JSON.parse(row.windows), breaks: JSON.parse(row.breaks) }));

/** Sorted by first day, the latest first. */
export const listRounds = (db: Db, yearId: string): Round[] => rounds(db, 'year_id', yearId);

export const readRound = (db: Db, roundId: string): Round | undefined => rounds(db, 'id', roundId)[0];

export function requireRound(db: Db, roundId: string): Round {
  const round = readRound(db, roundId);
  if (!round) throw new ConferenceError('That conference round no longer exists.');
  return round;
}

export const roundConfig = ({ fromDate: from, toDate: to, ...rest }: Round): RoundConfig => ({
  ...rest,
  from,
  to,
});

type NewRound = Omit<Round, 'id' | 'bufferMinutes' | 'windows' | 'breaks'> & { bufferMinutes?: number };

/** The name, the dates and the slot length of a round cannot be changed later. */
export function createRound(db: Db, { bufferMinutes = 0, ...input }: NewRound): Round {
  assertYearOpen(db, input.yearId, input.fromDate);
  const name = input.name.trim();
  if (!name) throw new ConferenceError('A round needs a name.');
  if (input.toDate < input.fromDate) throw new ConferenceError('A round cannot end before it starts.');
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO conference_round (id, year_id, name, from_date, to_date, slot_minutes, buffer_minutes,
                                   created_at, updated_at)
     VALUES (:id, :yearId, :name, :fromDate, :toDate, :slotMinutes, :bufferMinutes, :now, :now)`,
  ).run({ ...input, id, name, bufferMinutes, now: nowIso() });
  return requireRound(db, id);
}

type Span = Slot & { roundId: string };

/** Refuses a window that overlaps another one: both would offer the same time. */
export function addWindow(db: Db, { roundId, ...span }: Span): Round {
  const { fromDate, toDate, windows } = requireRound(db, roundId);
  const { date, start, end } = span;
  if (end <= start) throw new ConferenceError('A window cannot end before it starts.');
  if (date < fromDate || date > toDate) throw new ConferenceError(`${date} is outside this round's dates.`);
  const there = windows.find((window) => overlap(window, span));
  if (there)
    throw new ConferenceError(`That overlaps the ${there.start}–${there.end} window already on ${date}.`);
  sql(
    db,
    `INSERT INTO conference_window (id, round_id, day_date, start_time, end_time, created_at)
     VALUES (?, ?, ?, ?, ?, ?)`,
  ).run(randomUUID(), roundId, date, start, end, nowIso());
  return requireRound(db, roundId);
}

export function addBreak(db: Db, { roundId, date, start, end, label }: Span & { label?: string }): Round {
  requireRound(db, roundId);
  if (end <= start) throw new ConferenceError('A break cannot end before it starts.');
  sql(
    db,
    `INSERT INTO conference_break (id, round_id, day_date, start_time, end_time, label, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  ).run(randomUUID(), roundId, date, start, end, label?.trim() || null, nowIso());
  return requireRound(db, roundId);
}

/** Appointments in the window keep their time. */
export function removeWindow(db: Db, windowId: string): void {
  sql(db, 'DELETE FROM conference_window WHERE id = ?').run(windowId);
}

export function removeBreak(db: Db, breakId: string): void {
  sql(db, 'DELETE FROM conference_break WHERE id = ?').run(breakId);
}
