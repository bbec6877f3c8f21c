import { randomUUID } from 'node:crypto';
import type { InterruptionCategory } from '#shared/live/replies';
import type { LostTimeCategory } from '#shared/losttime/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { hasSetting, writeSetting } from '../settings';

/** What a class can lose time to. The live lesson and the lost-time report share one list, so that their totals agree. */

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

/** Before every listing, so that it never matters which screen was opened first. */
export function seedChipVocabulary(db: Db): void {
  if (!sql(db, 'SELECT 1 FROM interruption_category').get()) seedInterruptionCategories(db);
  seedCategoriesOnce(db);
}

export function seedInterruptionCategories(db: Db): number {
  return addMissing(db, DEFAULT_INTERRUPTION_CATEGORIES, 0);
}

/** Once in the life of the database: a name that the teacher has changed must not come back. */
export function seedCategoriesOnce(db: Db): number {
  if (hasSetting(db, SEEDED)) return 0;
  return inTransaction(db, () => {
    const added = seedCategories(db);
    writeSetting(db, SEEDED, true);
    return added;
  });
}

export function seedCategories(db: Db): number {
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
  return sql<Omit<LostTimeCategory, 'active'> & { active: number }>(
    db,
    `SELECT category.id, name, sort, active, COUNT(interruption.id) AS entries
     FROM interruption_category category
     LEFT JOIN interruption ON category_id = category.id AND voided_at IS NULL
     WHERE active = 1 OR ?
     GROUP BY category.id
     ORDER BY active DESC, sort, name`,
  )
    .all(Number(includeRetired))
    .map((row) => ({ ...row, active: row.active === 1 }));
}
