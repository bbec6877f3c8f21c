import { randomUUID } from 'node:crypto';
import { byCategory, hoursIn, progressIn } from '#shared/admin/pd';
import type { DateRange, PdEntry, PdSummary, PdWindow } from '#shared/admin/replies';
import type { Payload } from '#shared/ipc/contract';
import { nowIso } from '#shared/time';
import { voidRow } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { listYears } from '../db/year';
import { PdError } from './error';

/** The teacher's own hours of professional development. They do not belong to any school year. */

const COLUMNS = `id, entry_date AS date, hours_hundredths AS hoursHundredths, category, provider, topic, note,
  attachment_id AS attachmentId, voided_at AS voidedAt`;

const ALL_TIME: DateRange = { from: '0000-01-01', to: '9999-12-31' };

/** Returns a range only if both dates are given. */
export const rangeOf = ({ from, to }: Partial<DateRange>): DateRange | undefined =>
  from && to ? { from, to } : undefined;

const isAmount = (hundredths: number) => Number.isSafeInteger(hundredths) && hundredths > 0;

/** Sorted from newest to oldest. */
export const listEntries = (db: Db, range: DateRange = ALL_TIME): PdEntry[] =>
  sql<PdEntry>(
    db,
    `SELECT ${COLUMNS} FROM pd_entry WHERE voided_at IS NULL AND entry_date BETWEEN :from AND :to
     ORDER BY entry_date DESC, rowid DESC`,
  ).all(range);

/** Also finds entries that were removed. */
function requireEntry(db: Db, entryId: string): PdEntry {
  const entry = sql<PdEntry>(db, `SELECT ${COLUMNS} FROM pd_entry WHERE id = ?`).get(entryId);
  if (!entry) throw new PdError('That entry no longer exists.');
  return entry;
}

export function addEntry(db: Db, entry: Payload<'pd:add-entry'>): PdEntry {
  const { date, hoursHundredths, attachmentId = null } = entry;
  if (!isAmount(hoursHundredths))
    throw new PdError('Hours must be a positive number, to two decimal places.');
  const category = entry.category.trim();
  if (!category) throw new PdError('An entry needs a category.');
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO pd_entry (id, entry_date, hours_hundredths, category, provider, topic, note, attachment_id,
                           created_at, updated_at)
     VALUES (:id, :date, :hoursHundredths, :category, :provider, :topic, :note, :attachmentId, :now, :now)`,
  ).run({
    ...{ id, date, hoursHundredths, category, attachmentId },
    provider: entry.provider?.trim() || null,
    topic: entry.topic?.trim() || null,
    note: entry.note?.trim() || null,
    now: nowIso(),
  });
  return requireEntry(db, id);
}

export function voidEntry(db: Db, entryId: string, reason: string): void {
  requireEntry(db, entryId);
  if (!reason.trim()) throw new PdError('Removing an entry needs a reason.');
  voidRow(db, 'pd_entry', entryId, reason);
}

/** Null removes the link to the certificate. The file itself stays in the file cabinet. */
export function attachCertificate(db: Db, entryId: string, attachmentId: string | null): PdEntry {
  requireEntry(db, entryId);
  sql(db, 'UPDATE pd_entry SET attachment_id = ?, updated_at = ? WHERE id = ?').run(
    attachmentId,
    nowIso(),
    entryId,
  );
  return requireEntry(db, entryId);
}

/** A window is a period with a target of hours. Sorted by end date. */
export const listWindows = (db: Db): PdWindow[] =>
  sql<PdWindow>(
    db,
    `SELECT id, label, from_date AS "from", to_date AS "to", target_hundredths AS targetHundredths
     FROM pd_window ORDER BY to_date, rowid`,
  ).all();

export function createWindow(db: Db, draft: Payload<'pd:create-window'>): PdWindow {
  const { from, to, targetHundredths } = draft;
  const label = draft.label.trim();
  if (!label) throw new PdError('A window needs a label.');
  if (to < from) throw new PdError('A window cannot end before it starts.');
  if (!isAmount(targetHundredths)) throw new PdError('A window needs an hours target.');
  const window = { id: randomUUID(), label, from, to, targetHundredths };
  sql(
    db,
    `INSERT INTO pd_window (id, label, from_date, to_date, target_hundredths, created_at, updated_at)
     VALUES (:id, :label, :from, :to, :targetHundredths, :now, :now)`,
  ).run({ ...window, now: nowIso() });
  return window;
}

export function removeWindow(db: Db, windowId: string): void {
  sql(db, 'DELETE FROM pd_window WHERE id = ?').run(windowId);
}

/** `range` limits only the total and the categories: school years and target periods (`windows`) have their own dates. */
export function summary(db: Db, range: DateRange = ALL_TIME): PdSummary {
  const entries = listEntries(db);
  return {
    byYear: listYears(db)
      .reverse()
      .map(({ id, label, start_date: from, end_date: to }) => ({
        ...{ yearId: id, label, from, to },
        hoursHundredths: hoursIn(entries, { from, to }),
      })),
    windows: listWindows(db).map((window) => progressIn(entries, window)),
    categories: byCategory(entries, range),
    totalHundredths: hoursIn(entries, range),
  };
}
