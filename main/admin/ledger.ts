import { randomUUID } from 'node:crypto';
import { balanceOf, collectedOf, effectOf, problemsWith, totalsFor, voidRefusal } from '#shared/admin/ledger';
import type { LedgerEntry, MoneyTotals, StudentStanding } from '#shared/admin/replies';
import type { Payload } from '#shared/ipc/contract';
import { goesBy } from '#shared/roster/names';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { displayNamesInYear, resolveCanonical, rowsByChild } from '../roster';
import { collectionChildren, requireCollection } from './collections';
import { MoneyError } from './error';

/** The money entries of each child. An entry can be voided, but is never edited or deleted. */

const COLUMNS = `id, student_id AS studentId, kind, amount_cents AS amountCents, effect_cents AS effectCents,
  entry_date AS date, method, check_number AS checkNumber, reason, corrects_entry_id AS correctsEntryId,
  refunds_payment_id AS refundsPaymentId, voided_at AS voidedAt, void_reason AS voidReason`;

const OLDEST_FIRST = 'ORDER BY entry_date, created_at, rowid';

/** Returns the ledgers of these children. Each one includes the entries of records that were merged into the child's. */
const ledgersOf = (db: Db, collectionId: string, studentIds: string[]): ((id: string) => LedgerEntry[]) =>
  rowsByChild<LedgerEntry>(
    db,
    studentIds,
    `SELECT ${COLUMNS}, student_id AS owner FROM money_entry
     WHERE student_id IN (SELECT value FROM json_each(?)) AND collection_id = ? ${OLDEST_FIRST}`,
    collectionId,
  );

export const ledgerFor = (db: Db, collectionId: string, studentId: string): LedgerEntry[] =>
  ledgersOf(db, collectionId, [studentId])(studentId);

/** Returns the entries of all children, also of those who are no longer in the collection's classes. */
export const collectionEntries = (db: Db, collectionId: string): LedgerEntry[] =>
  sql<LedgerEntry>(db, `SELECT ${COLUMNS} FROM money_entry WHERE collection_id = ? ${OLDEST_FIRST}`).all(
    collectionId,
  );

export function standingsAndTotals(
  db: Db,
  collectionId: string,
  asOf?: string,
): { standings: StudentStanding[]; totals: MoneyTotals } {
  const collection = requireCollection(db, collectionId);
  const students = collectionChildren(db, collection, asOf);
  const ids = students.map(({ id }) => id);
  const ledgerOf = ledgersOf(db, collectionId, ids);
  const nameOf = displayNamesInYear(db, collection.yearId, ids);
  const children = students.map((student) => {
    const entries = ledgerOf(student.id);
    return {
      studentId: student.id,
      goesBy: goesBy(student),
      lastName: student.last_name,
      name: nameOf(student.id),
      balanceCents: balanceOf(entries),
      paidCents: collectedOf(entries),
      entries,
    };
  });
  return { standings: children, totals: totalsFor(children.map(({ entries }) => entries)) };
}

export const standings = (db: Db, collectionId: string, asOf?: string): StudentStanding[] =>
  standingsAndTotals(db, collectionId, asOf).standings;

export const collectionTotals = (db: Db, collectionId: string, asOf?: string): MoneyTotals =>
  standingsAndTotals(db, collectionId, asOf).totals;

/** The children whose families still owe something. */
export const outstandingIn = (db: Db, collectionId: string, asOf?: string): StudentStanding[] =>
  standings(db, collectionId, asOf).filter(({ balanceCents }) => balanceCents > 0);

/** Writes an entry, with its effect on what the family owes. All entries are written here. */
export function writeEntry(db: Db, entry: Payload<'money:add-entry'>): string {
  const { collectionId, studentId, kind, amountCents, date } = entry;
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO money_entry (id, collection_id, student_id, kind, amount_cents, effect_cents, entry_date, method,
                              check_number, reason, corrects_entry_id, refunds_payment_id, created_at)
     VALUES (:id, :collectionId, :studentId, :kind, :amountCents, :effectCents, :date, :method,
             :checkNumber, :reason, :correctsEntryId, :refundsPaymentId, :now)`,
  ).run({
    ...{ id, collectionId, studentId, kind, amountCents, date },
    effectCents: effectOf(kind, amountCents),
    method: entry.method ?? null,
    checkNumber: entry.checkNumber?.trim() || null,
    reason: entry.reason?.trim() || null,
    correctsEntryId: entry.correctsEntryId ?? null,
    refundsPaymentId: entry.refundsPaymentId ?? null,
    now: nowIso(),
  });
  return id;
}

export function addEntry(db: Db, entry: Payload<'money:add-entry'>): LedgerEntry {
  const { yearId } = requireCollection(db, entry.collectionId);
  assertYearOpen(db, yearId);
  const studentId = resolveCanonical(db, entry.studentId);
  const problems = problemsWith(entry, ledgerFor(db, entry.collectionId, studentId));
  if (problems.length > 0) throw new MoneyError(problems.join(' '));
  return requireEntry(db, writeEntry(db, { ...entry, studentId }));
}

function requireEntry(db: Db, entryId: string): LedgerEntry {
  const entry = sql<LedgerEntry>(db, `SELECT ${COLUMNS} FROM money_entry WHERE id = ?`).get(entryId);
  if (!entry) throw new MoneyError('That entry no longer exists.');
  return entry;
}

const isDeposited = (db: Db, entryId: string): boolean =>
  sql(db, 'SELECT 1 FROM money_deposit_item WHERE entry_id = ?').get(entryId) !== undefined;

export function voidEntry(db: Db, entryId: string, reason: string): LedgerEntry {
  const entry = requireEntry(db, entryId);
  if (!reason.trim()) throw new MoneyError('Voiding an entry needs a reason.');
  const { collectionId } = sql<{ collectionId: string }>(
    db,
    'SELECT collection_id AS collectionId FROM money_entry WHERE id = ?',
  ).get(entryId) as { collectionId: string };
  const ledger = ledgerFor(db, collectionId, entry.studentId);
  const refusal = voidRefusal(entry, ledger, isDeposited(db, entryId));
  if (refusal) throw new MoneyError(refusal);
  sql(db, 'UPDATE money_entry SET voided_at = ?, void_reason = ? WHERE id = ?').run(
    nowIso(),
    reason.trim(),
    entryId,
  );
  return requireEntry(db, entryId);
}
