import { randomUUID } from 'node:crypto';
import { minutesFault, rangeFault } from '#shared/losttime/limits';
import type { LostTimeEntry, VoidedLostTime } from '#shared/losttime/replies';
import { type Grain, type LostTimeTotals, minutesBetween, summarize } from '#shared/losttime/totals';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { requireCategory } from './categories';
import { LostTimeError } from './error';

/** Stores the time that one class or the whole school lost, whether it was timed live or entered afterwards. */

const COLUMNS = `
  interruption.id, section_id AS sectionId, category_id AS categoryId, COALESCE(name, '') AS categoryName,
  started_at AS startedAt, ended_at AS endedAt, note, source`;

const FROM = 'FROM interruption LEFT JOIN interruption_category category ON category.id = category_id';

type Stored = Omit<LostTimeEntry, 'date' | 'minutes'>;

const asEntry = <Row extends Stored>(row: Row) => ({
  ...row,
  date: row.startedAt.slice(0, 10),
  minutes: row.endedAt === null ? 0 : minutesBetween(row.startedAt, row.endedAt),
});

interface NewEntry {
  yearId: string;
  /** Null or absent if the whole school lost the time. */
  sectionId?: string | null;
  categoryId: string;
  date: string;
  minutes: number;
  note?: string;
}

export function addEntry(
  db: Db,
  { yearId, sectionId = null, categoryId, date, minutes, note }: NewEntry,
): LostTimeEntry {
  assertYearOpen(db, yearId, date);
  requireMinutes(minutes);
  requireCategory(db, categoryId);
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO interruption
       (id, year_id, section_id, category_id, started_at, ended_at, note, source, created_at, updated_at)
     VALUES (:id, :yearId, :sectionId, :categoryId, :start, :end, :note, 'entered', :now, :now)`,
  ).run({ id, yearId, sectionId, categoryId, note: filled(note), now: nowIso(), ...span(date, minutes) });
  return readEntry(db, id) as LostTimeEntry;
}

interface EntryCorrection {
  categoryId?: string;
  date?: string;
  minutes?: number;
  /** Null deletes the note. */
  note?: string | null;
}

/** An entry that was timed live keeps the time of day at which it began. */
export function updateEntry(db: Db, entryId: string, changes: EntryCorrection): LostTimeEntry {
  const entry = readEntry(db, entryId);
  if (!entry) throw new LostTimeError('That entry no longer exists.');
  if (isVoided(db, entryId)) throw new LostTimeError('That entry has been voided.');
  if (changes.categoryId !== undefined) requireCategory(db, changes.categoryId);
  if (changes.minutes !== undefined) requireMinutes(changes.minutes);

  const { date = entry.date, minutes = entry.minutes } = changes;
  const times = span(date, minutes, entry.source === 'live' ? entry.startedAt.slice(11) : undefined);
  const isRunning = entry.endedAt === null && changes.minutes === undefined;
  sql(
    db,
    `UPDATE interruption
     SET category_id = :categoryId, started_at = :start, ended_at = :end, note = :note, updated_at = :now
     WHERE id = :entryId`,
  ).run({
    entryId,
    categoryId: changes.categoryId ?? entry.categoryId,
    start: times.start,
    end: isRunning ? null : times.end,
    note: changes.note === undefined ? entry.note : filled(changes.note),
    now: nowIso(),
  });
  return readEntry(db, entryId) as LostTimeEntry;
}

/** The entry stays on the record. If it is voided again, the new reason replaces the old one. */
export function voidEntry(db: Db, entryId: string, reason: string): void {
  if (!readEntry(db, entryId)) throw new LostTimeError('That entry no longer exists.');
  const why = filled(reason);
  if (why === null) throw new LostTimeError('Voiding an entry needs a reason.');
  sql(
    db,
    'UPDATE interruption SET voided_at = :now, void_reason = :why, updated_at = :now WHERE id = :entryId',
  ).run({ entryId, why, now: nowIso() });
}

export function readEntry(db: Db, entryId: string): LostTimeEntry | undefined {
  const row = sql<Stored>(db, `SELECT ${COLUMNS} ${FROM} WHERE interruption.id = ?`).get(entryId);
  return row && asEntry(row);
}

export interface LostTimeRange {
  yearId: string;
  from: string;
  to: string;
  /** If given, only entries of this class and of the whole school. */
  sectionId?: string | null;
}

const IN_RANGE = `
  year_id = :yearId AND started_at BETWEEN :from AND :to || 'T23:59:59'
  AND (:sectionId IS NULL OR section_id IS NULL OR section_id = :sectionId)`;

const NEWEST_FIRST = 'ORDER BY started_at DESC, interruption.rowid DESC';

const bound = ({ yearId, from, to, sectionId = null }: LostTimeRange) => ({ yearId, from, to, sectionId });

/** Returns the entries that count: neither voided nor still running. */
export function listEntries(db: Db, range: LostTimeRange): LostTimeEntry[] {
  return sql<Stored>(
    db,
    `SELECT ${COLUMNS} ${FROM}
     WHERE ${IN_RANGE} AND voided_at IS NULL AND ended_at IS NOT NULL ${NEWEST_FIRST}`,
  )
    .all(bound(range))
    .map(asEntry);
}

export function listVoided(db: Db, range: LostTimeRange): VoidedLostTime[] {
  return sql<Stored & { voidReason: string }>(
    db,
    `SELECT ${COLUMNS}, COALESCE(void_reason, '') AS voidReason ${FROM}
     WHERE ${IN_RANGE} AND voided_at IS NOT NULL ${NEWEST_FIRST}`,
  )
    .all(bound(range))
    .map(asEntry);
}

export function summary(db: Db, { grain, ...range }: LostTimeRange & { grain: Grain }): LostTimeTotals {
  const fault = rangeFault(range.from, range.to);
  if (fault) throw new LostTimeError(fault);
  return summarize(listEntries(db, range), { ...range, grain });
}

/** Without a time of day, the entry starts at midnight. Then only its length means anything. */
function span(date: string, minutes: number, timeOfDay = '00:00:00'): { start: string; end: string } {
  const start = `${date}T${timeOfDay}`;
  return { start, end: new Date(Date.parse(`${start}Z`) + minutes * 60_000).toISOString().slice(0, 19) };
}

function requireMinutes(minutes: number): void {
  const fault = minutesFault(minutes);
  if (fault) throw new LostTimeError(fault);
}

const isVoided = (db: Db, entryId: string): boolean =>
  sql(db, 'SELECT 1 FROM interruption WHERE id = ? AND voided_at IS NOT NULL').get(entryId) !== undefined;

const filled = (text: string | null | undefined): string | null => text?.trim() || null;
