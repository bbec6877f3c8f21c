/*
 * Keeps the one table of categories under which lost time is filed. Two default lists are poured
 * into it through `addMissing`, which skips names that exist, and a stored setting makes the
 * second list a one-time matter. Creating and changing go through `freeName` and then read the row
 * back with `requireCategory`, so callers get the stored state with its count of entries. Retired
 * categories stay in the table and keep their names taken.
 */
import { randomUUID } from 'node:crypto';
import type { InterruptionCategory } from '#shared/live/replies';
import type { LostTimeCategory } from '#shared/losttime/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { hasSetting, writeSetting } from '../settings';
import { LostTimeError } from './error';

/** The categories of lost time. The live lesson and the lost-time report share one list, so that their totals agree. */

export const DEFAULT_INTERRUPTION_CATEGORIES = [
  'Intercom',
  'Visitor at the door',
  'Phone call',
  'Student pulled out',
  'Technology',
  'Behaviour',
  'Other',
];

export const LOST_TIME_CATEGORIES = [
  'Assembly',
  'Drill',
  'Early dismissal or delay',
  'Tech failure',
  'Unexpected visitor',
  'Schedule change',
  'Other',
];

const SEEDED = 'losttime.categoriesSeeded';

/**
 * Adds the default categories. Call this before categories are listed: then the live lesson and the lost-time report show
 * the same list, whichever is opened first.
 */
export function seedChipVocabulary(db: Db): void {
  // This must come first. The other list would fill the table, and then the live lesson's defaults
  // would be taken as present and left out. A single row is enough to skip this step, even a
  // retired one.
  if (!sql(db, 'SELECT 1 FROM interruption_category').get()) seedInterruptionCategories(db);
  seedCategoriesOnce(db);
}

export function seedInterruptionCategories(db: Db): number {
  return addMissing(db, DEFAULT_INTERRUPTION_CATEGORIES, 0);
}

/** Runs once per database. Otherwise a default category that the teacher has renamed would come back. */
export function seedCategoriesOnce(db: Db): number {
  if (hasSetting(db, SEEDED)) return 0;
  // The names and the mark are stored together. If one fails, neither stays, and the next call
  // tries again. `addMissing` calls `inTransaction` inside this one, so that function has to allow
  // nesting.
  return inTransaction(db, () => {
    const added = seedCategories(db);
    writeSetting(db, SEEDED, true);
    return added;
  });
}

/**
 * Does not look at the mark. Called directly, it adds a default name again if the teacher has
 * renamed that category.
 */
export function seedCategories(db: Db): number {
  // `MAX` over an empty table gives one row with null, which leads to a first sort of 0. After the
  // seven live defaults the highest is 6, so this list starts at 7.
  const last = sql<{ sort: number | null }>(db, 'SELECT MAX(sort) AS sort FROM interruption_category').get();
  return addMissing(db, LOST_TIME_CATEGORIES, (last?.sort ?? -1) + 1);
}

function addMissing(db: Db, names: readonly string[], firstSort: number): number {
  const now = nowIso();
  const insert = sql(
    db,
    `INSERT INTO interruption_category (id, name, sort, created_at, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (name) DO NOTHING`,
  );
  // A skipped name adds 0 to the count but still uses up its place, so the sorts can have gaps.
  return inTransaction(db, () =>
    names.reduce(
      (added, name, place) => added + insert.run(randomUUID(), name, firstSort + place, now, now).changes,
      0,
    ),
  );
}

export function listInterruptionCategories(db: Db): InterruptionCategory[] {
  return sql<InterruptionCategory>(
    db,
    'SELECT id, name, sort FROM interruption_category WHERE active = 1 ORDER BY sort, name',
  ).all();
}

export function listCategories(db: Db, includeRetired = false): LostTimeCategory[] {
  // `entries` counts an interruption that is still running too, since only voided ones are left
  // out. Retired categories come after the active ones, whatever their sort.
  return sql<Omit<LostTimeCategory, 'active'> & { active: number }>(
    db,
    `SELECT id, name, sort, active,
            (SELECT COUNT(*) FROM interruption WHERE category_id = category.id AND voided_at IS NULL) AS entries
     FROM interruption_category AS category
     WHERE active = 1 OR ?
     ORDER BY active DESC, sort, name`,
  )
    .all(Number(includeRetired))
    .map((row) => ({ ...row, active: row.active === 1 }));
}

export function createCategory(db: Db, name: string): LostTimeCategory {
  const id = randomUUID();
  // The new category goes behind the highest sort, with retired ones included, or gets 0 in an
  // empty table.
  sql(
    db,
    `INSERT INTO interruption_category (id, name, sort, created_at, updated_at)
     VALUES (:id, :name, (SELECT COALESCE(MAX(sort) + 1, 0) FROM interruption_category), :now, :now)`,
  ).run({ id, name: freeName(db, name), now: nowIso() });
  return requireCategory(db, id);
}

/** The entries of a category show its new name, and stay when it is retired. */
export function updateCategory(
  db: Db,
  categoryId: string,
  { name, active }: { name?: string; active?: boolean },
): LostTimeCategory {
  // Read before anything else, so an unknown id is refused even when there is nothing to change.
  // The row also supplies the values that were not given.
  const category = requireCategory(db, categoryId);
  if (name === undefined && active === undefined) return category;
  // Writes both columns each time. The category's own id goes to `freeName`, so that its present
  // name is not reported as taken.
  sql(
    db,
    'UPDATE interruption_category SET name = :name, active = :active, updated_at = :now WHERE id = :id',
  ).run({
    id: categoryId,
    name: name === undefined ? category.name : freeName(db, name, categoryId),
    active: Number(active ?? category.active),
    now: nowIso(),
  });
  return requireCategory(db, categoryId);
}

/** Also finds a retired category. */
export function requireCategory(db: Db, categoryId: string): LostTimeCategory {
  const category = listCategories(db, true).find(({ id }) => id === categoryId);
  if (!category) throw new LostTimeError('That category no longer exists.');
  return category;
}

function freeName(db: Db, typed: string, ownId = ''): string {
  const name = typed.trim();
  if (!name) throw new LostTimeError('A category needs a name.');
  // The query does not look at `active`, so the name of a retired category cannot be given to
  // another one.
  const taken = sql(db, 'SELECT 1 FROM interruption_category WHERE name = ? AND id <> ?').get(name, ownId);
  if (taken) throw new LostTimeError(`There is already a category called “${name}”.`);
  return name;
}
