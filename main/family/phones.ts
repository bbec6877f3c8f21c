import { randomUUID } from 'node:crypto';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { requireAdult } from './adults';
import { FamilyError } from './error';

export const NUMBER_GONE = 'That number has already been removed.';

interface PhoneNumber {
  /** The number to change. If absent, a new one is added. */
  id?: string;
  label: string;
  number: string;
  /** The position of a new number among the adult's numbers. If absent, it comes last. */
  sort?: number;
}

export function setPhone(db: Db, adultId: string, { id, label, sort, ...phone }: PhoneNumber): void {
  const number = phone.number.trim();
  if (!number) throw new FamilyError('A phone number cannot be blank.');
  requireAdult(db, adultId);
  const now = nowIso();
  if (id) {
    const { changes } = sql(
      db,
      `UPDATE adult_phone SET label = :label, number = :number, updated_at = :now
       WHERE id = :id AND adult_id = :adultId AND voided_at IS NULL`,
    ).run({ id, adultId, label, number, now });
    if (changes === 0) throw new FamilyError(NUMBER_GONE);
    return;
  }
  // Without `sort`, the new number comes after all others, including removed ones.
  sql(
    db,
    `INSERT INTO adult_phone (id, adult_id, label, number, sort, created_at, updated_at)
     VALUES (:id, :adultId, :label, :number,
             COALESCE(:sort, (SELECT MAX(sort) + 1 FROM adult_phone WHERE adult_id = :adultId), 0), :now, :now)`,
  ).run({ id: randomUUID(), adultId, label, number, sort: sort ?? null, now });
}
