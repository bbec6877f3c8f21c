import { randomUUID } from 'node:crypto';
import type { Collection } from '#shared/admin/replies';
import type { Payload } from '#shared/ipc/contract';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { displayNamesInYear } from '../roster';
import { collectionRoster, requireCollection } from './collections';
import { MoneyError } from './error';
import { writeEntry } from './ledger';

/** Creates a collection and charges every child, in one transaction. So there is never a collection without its charges. */
export function createCollection(db: Db, draft: Payload<'money:create-collection'>): Collection {
  const { yearId, dueDate, amountCents, formId = null } = draft;
  assertYearOpen(db, yearId);
  const name = draft.name.trim();
  if (!name) throw new MoneyError('A collection needs a name.');
  if (!Number.isSafeInteger(amountCents) || amountCents <= 0)
    throw new MoneyError('A collection needs an amount in whole cents.');
  const sectionIds = new Set(draft.sectionIds);
  if (sectionIds.size === 0) throw new MoneyError('A collection has to cover at least one class.');

  const [id, now] = [randomUUID(), nowIso()];
  return inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO money_collection (id, year_id, name, form_id, due_date, amount_cents, note, created_at, updated_at)
       VALUES (:id, :yearId, :name, :formId, :dueDate, :amountCents, :note, :now, :now)`,
    ).run({ id, yearId, name, formId, dueDate, amountCents, note: draft.note?.trim() || null, now });
    for (const sectionId of sectionIds)
      sql(
        db,
        'INSERT INTO money_collection_section (id, collection_id, section_id, created_at) VALUES (?, ?, ?, ?)',
      ).run(randomUUID(), id, sectionId, now);
    chargeStudents(db, id);
    return requireCollection(db, id);
  });
}

/**
 * Charges every child who has no charge yet, or only voided ones. `again` has the names of the children with voided charges,
 * because the teacher may have voided them on purpose.
 */
export function chargeStudents(
  db: Db,
  collectionId: string,
  asOf?: string,
): { created: number; again: string[] } {
  const collection = requireCollection(db, collectionId);
  assertYearOpen(db, collection.yearId);
  const { amountCents, dueDate: date } = collection;
  return inTransaction(db, () => {
    const counts = new Map(
      sql<{ id: string; live: number }>(
        db,
        `SELECT student_id AS id, count(*) - count(voided_at) AS live FROM money_entry
         WHERE collection_id = ? AND kind = 'charge' GROUP BY student_id`,
      )
        .all(collectionId)
        .map(({ id, live }) => [id, live]),
    );
    const due = collectionRoster(db, collection, asOf).filter(({ id }) => !counts.get(id));
    for (const { id: studentId } of due)
      writeEntry(db, { collectionId, studentId, kind: 'charge', amountCents, date });
    const again = due.filter(({ id }) => counts.has(id)).map(({ id }) => id);
    return { created: due.length, again: again.map(displayNamesInYear(db, collection.yearId, again)) };
  });
}
