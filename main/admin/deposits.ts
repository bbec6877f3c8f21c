import { randomUUID } from 'node:crypto';
import { depositCandidates, depositTotal } from '#shared/admin/ledger';
import type { Deposit, DepositItem, PendingDeposit } from '#shared/admin/replies';
import type { Payload } from '#shared/ipc/contract';
import { goesBy } from '#shared/roster/names';
import { nowIso } from '#shared/time';
import { type Owned, ownedBy } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { collectionChildren, requireCollection } from './collections';
import { collectionEntries } from './ledger';

/**
 * A deposit is an envelope with cash and checks for the school office. Its contents never change, and no other deposit
 * counts them again.
 */

export function pendingDeposit(db: Db, collectionId: string): PendingDeposit {
  const collection = requireCollection(db, collectionId);
  const deposited = sql<{ id: string }>(db, 'SELECT entry_id AS id FROM money_deposit_item').all();
  const candidates = depositCandidates(
    collectionEntries(db, collectionId),
    new Set(deposited.map(({ id }) => id)),
  );
  const students = new Map(collectionChildren(db, collection).map((student) => [student.id, student]));
  return {
    collectionId,
    candidates: candidates.map((candidate) => {
      const student = students.get(candidate.payment.studentId);
      return {
        ...candidate,
        goesBy: student ? goesBy(student) : '',
        lastName: student?.last_name ?? '',
      };
    }),
    totalCents: depositTotal(candidates),
  };
}

/** Returns null if no cash or check is waiting to be deposited. */
export function markDeposited(
  db: Db,
  { collectionId, depositedOn, note }: Payload<'money:mark-deposited'>,
): Deposit | null {
  const { yearId } = requireCollection(db, collectionId);
  assertYearOpen(db, yearId);
  const { candidates, totalCents } = pendingDeposit(db, collectionId);
  if (candidates.length === 0) return null;

  const [depositId, now] = [randomUUID(), nowIso()];
  return inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO money_deposit (id, year_id, deposited_on, note, total_cents, created_at)
       VALUES (:depositId, :yearId, :depositedOn, :note, :totalCents, :now)`,
    ).run({ depositId, yearId, depositedOn, note: note?.trim() || null, totalCents, now });
    const put = (entryId: string, role: DepositItem['role'], netCents: number) =>
      sql(
        db,
        'INSERT INTO money_deposit_item (id, deposit_id, entry_id, role, net_cents, created_at) VALUES (?, ?, ?, ?, ?, ?)',
      ).run(randomUUID(), depositId, entryId, role, netCents, now);
    for (const { payment, refunds } of candidates) {
      put(payment.id, 'payment', payment.amountCents);
      for (const refund of refunds) put(refund.id, 'pre-deposit-refund', -refund.amountCents);
    }
    return readDeposit(db, depositId) ?? null;
  });
}

function findDeposits(db: Db, condition: string, value: string): Deposit[] {
  const deposits = sql<Omit<Deposit, 'items'>>(
    db,
    `SELECT id, year_id AS yearId, deposited_on AS depositedOn, note, total_cents AS totalCents
     FROM money_deposit WHERE ${condition} ORDER BY deposited_on DESC, rowid DESC`,
  ).all(value);
  const items = sql<Owned<DepositItem>>(
    db,
    `SELECT deposit_id AS owner, entry_id AS entryId, role, net_cents AS netCents, student_id AS studentId,
            coalesce(nullif(preferred_name, ''), first_name) AS goesBy, method, check_number AS checkNumber,
            entry_date AS date, refunds_payment_id AS refundsPaymentId
     FROM money_deposit_item AS item
       JOIN money_entry AS entry ON entry.id = entry_id JOIN student ON student.id = student_id
     WHERE deposit_id IN (SELECT value FROM json_each(?))
     ORDER BY entry_date, role DESC, last_name, first_name, item.rowid`,
  ).all(JSON.stringify(deposits.map(({ id }) => id)));
  return deposits.map((deposit) => ({ ...deposit, items: ownedBy(items, deposit.id) }));
}

/** Returns the deposits from all collections, the latest first. */
export const listDeposits = (db: Db, yearId: string): Deposit[] => findDeposits(db, 'year_id = ?', yearId);

export const readDeposit = (db: Db, depositId: string): Deposit | undefined =>
  findDeposits(db, 'id = ?', depositId)[0];
