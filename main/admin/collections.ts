import type { Collection } from '#shared/admin/replies';
import { type Owned, ownedBy } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { type ListedStudent, listStudents } from '../roster';
import { MoneyError } from './error';

/** Money that is collected from the families of one or more classes: the same amount for each child. */

/** Those still on file that meet a condition, the latest due first. */
function findCollections(db: Db, condition: string, value: string): Collection[] {
  const collections = sql<Omit<Collection, 'sectionIds'>>(
    db,
    `SELECT id, year_id AS yearId, name, form_id AS formId, due_date AS dueDate, amount_cents AS amountCents, note
     FROM money_collection WHERE voided_at IS NULL AND ${condition} ORDER BY due_date DESC, rowid DESC`,
  ).all(value);
  const classes = sql<Owned<{ id: string }>>(
    db,
    `SELECT collection_id AS owner, section_id AS id FROM money_collection_section
     WHERE collection_id IN (SELECT value FROM json_each(?)) ORDER BY section_id`,
  ).all(JSON.stringify(collections.map(({ id }) => id)));
  return collections.map((collection) => ({
    ...collection,
    sectionIds: ownedBy(classes, collection.id).map(({ id }) => id),
  }));
}

export const listCollections = (db: Db, yearId: string): Collection[] =>
  findCollections(db, 'year_id = ?', yearId);

export const readCollection = (db: Db, collectionId: string): Collection | undefined =>
  findCollections(db, 'id = ?', collectionId)[0];

export function requireCollection(db: Db, collectionId: string): Collection {
  const collection = readCollection(db, collectionId);
  if (!collection) throw new MoneyError('That collection no longer exists.');
  return collection;
}

/** Who is in its classes on a day: the day it is due, unless another is asked for. */
export function collectionRoster(
  db: Db,
  { sectionIds, dueDate }: Collection,
  date = dueDate,
): ListedStudent[] {
  return listStudents(
    db,
    `id IN (SELECT student_id FROM enrollment
            WHERE section_id IN (SELECT value FROM json_each(:sectionIds)) AND voided_at IS NULL
              AND join_date <= :date AND (leave_date IS NULL OR leave_date >= :date))`,
    { sectionIds: JSON.stringify(sectionIds), date },
  );
}
