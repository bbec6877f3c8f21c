import type { Collection } from '#shared/admin/replies';
import type { StudentName } from '#shared/roster/names';
import { todayIso } from '#shared/time';
import { type Owned, ownedBy } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { type ListedStudent, listStudents } from '../roster';
import { MoneyError } from './error';

/** A collection asks the families of one or more classes for money: the same amount for each child. */

/** Returns the collections that meet an SQL condition and were not removed. The latest due date comes first. */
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

const IN_ITS_CLASSES = `id IN (
  SELECT student_id FROM enrollment JOIN json_each(:days) AS day
    ON join_date <= day.value AND (leave_date IS NULL OR leave_date >= day.value)
  WHERE section_id IN (SELECT value FROM json_each(:sectionIds)) AND voided_at IS NULL)`;

const inItsClasses = ({ sectionIds }: Collection, days: string[]) => ({
  sectionIds: JSON.stringify(sectionIds),
  days: JSON.stringify(days),
});

/** Returns the children to charge: everybody who is in the collection's classes on `date`. */
export const collectionRoster = (
  db: Db,
  collection: Collection,
  date = collection.dueDate,
): ListedStudent[] => listStudents(db, IN_ITS_CLASSES, inItsClasses(collection, [date]));

/**
 * Returns the children whose money can be recorded: those in the collection's classes on `asOf` or, if that is absent, on
 * the due date or today. Every child with an entry that is not voided is included as well, even one who has left.
 */
export function collectionChildren(
  db: Db,
  collection: Collection,
  asOf?: string,
): (StudentName & { id: string })[] {
  return sql<StudentName & { id: string }>(
    db,
    `SELECT id, first_name, last_name, preferred_name FROM student
     WHERE (voided_at IS NULL AND ${IN_ITS_CLASSES}) OR id IN (
       SELECT coalesce(canonical_id, student_id)
       FROM money_entry LEFT JOIN student_alias ON alias_id = student_id
       WHERE collection_id = :collectionId AND voided_at IS NULL)
     ORDER BY last_name, first_name, id`,
  ).all({
    ...inItsClasses(collection, asOf ? [asOf] : [collection.dueDate, todayIso()]),
    collectionId: collection.id,
  });
}
