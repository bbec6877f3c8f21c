import { randomUUID } from 'node:crypto';
import type { Accommodation, SeatingSuggestion } from '#shared/support/replies';
import { effectiveAccommodations, seatingSuggestions, subRelevant } from '#shared/support/rules';
import { nowIso, todayIso } from '#shared/time';
import { voidRow, withChanges } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { goesByNames, resolveCanonical, rowsByChild } from '../roster';
import { SupportError } from './error';

const COLUMNS = `id, student_id AS studentId, category, detail, effective_from AS "from", effective_until AS until,
  include_for_subs AS includeForSubs`;

type Row = Omit<Accommodation, 'includeForSubs'> & { includeForSubs: number };
type Details = Omit<Accommodation, 'id' | 'studentId'>;

const fromRow = (row: Row): Accommodation => ({ ...row, includeForSubs: row.includeForSubs === 1 });

/** Returns all accommodations on file, whether they are in force or not. */
export function accommodationsOf(db: Db, studentIds: string[]): (studentId: string) => Accommodation[] {
  const rows = rowsByChild<Row>(
    db,
    studentIds,
    `SELECT student_id AS owner, ${COLUMNS} FROM accommodation
     WHERE student_id IN (SELECT value FROM json_each(?)) AND voided_at IS NULL
     ORDER BY category, effective_from DESC, rowid`,
  );
  return (studentId) => rows(studentId).map(fromRow);
}

export function listAccommodations(db: Db, studentId: string): Accommodation[] {
  return accommodationsOf(db, [studentId])(studentId);
}

/** Returns the accommodations in force on the date, also those that no substitute may see. */
export function effectiveFor(db: Db, studentId: string, date: string): Accommodation[] {
  return effectiveAccommodations(listAccommodations(db, studentId), date);
}

/** Substitutes get accommodations from this function only. It is for printed pages, so no channel calls it. */
export function subRelevantFor(
  db: Db,
  studentIds: string[],
  date: string,
): (studentId: string) => Accommodation[] {
  const accommodations = accommodationsOf(db, studentIds);
  return (studentId) => subRelevant(accommodations(studentId), date);
}

export function addAccommodation(
  db: Db,
  input: Pick<Accommodation, 'studentId' | 'category' | 'detail'> & Partial<Details>,
): Accommodation {
  const row = checked({
    id: randomUUID(),
    studentId: resolveCanonical(db, input.studentId),
    category: input.category,
    detail: input.detail,
    from: input.from ?? todayIso(),
    until: input.until ?? null,
    includeForSubs: input.includeForSubs === true,
  });
  sql(
    db,
    `INSERT INTO accommodation
       (id, student_id, category, detail, effective_from, effective_until, include_for_subs, created_at, updated_at)
     VALUES (:id, :studentId, :category, :detail, :from, :until, :includeForSubs, :now, :now)`,
  ).run({ ...row, now: nowIso() });
  return fromRow(row);
}

export function updateAccommodation(db: Db, id: string, changes: Partial<Details>): Accommodation {
  const stored = sql<Row>(db, `SELECT ${COLUMNS} FROM accommodation WHERE id = ? AND voided_at IS NULL`).get(
    id,
  );
  if (!stored) throw new SupportError('That accommodation no longer exists.');
  const row = checked(withChanges(fromRow(stored), changes));
  sql(
    db,
    `UPDATE accommodation
     SET category = :category, detail = :detail, effective_from = :from, effective_until = :until,
         include_for_subs = :includeForSubs, updated_at = :now
     WHERE id = :id`,
  ).run({ ...row, now: nowIso() });
  return fromRow(row);
}

function checked(accommodation: Accommodation): Row {
  const { from, until, includeForSubs } = accommodation;
  const detail = accommodation.detail.trim();
  if (!detail) throw new SupportError('An accommodation needs some detail.');
  if (until !== null && until <= from) throw new SupportError('An accommodation must end after it starts.');
  return { ...accommodation, detail, includeForSubs: Number(includeForSubs) };
}

export function voidAccommodation(db: Db, id: string, reason: string): void {
  if (!reason.trim()) throw new SupportError('Removing an accommodation needs a reason.');
  voidRow(db, 'accommodation', id, reason);
}

/** Stores nothing: the teacher accepts or dismisses each suggestion where she arranges the seats. */
export function seatingSuggestionsFor(db: Db, studentIds: string[], date: string): SeatingSuggestion[] {
  const accommodations = accommodationsOf(db, studentIds);
  const nameOf = goesByNames(db, studentIds);
  return studentIds.flatMap((studentId) =>
    seatingSuggestions(accommodations(studentId), date).map((suggestion) => ({
      ...suggestion,
      studentId,
      name: nameOf(studentId),
    })),
  );
}
