import { randomUUID } from 'node:crypto';
import { DEFAULT_PD_CATEGORIES } from '#shared/admin/pd';
import type { PdCategory } from '#shared/admin/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { hasSetting, writeSetting } from '../settings';
import { PdError } from './error';

/** The categories of professional development, such as "Workshop". */

const SEEDED = 'pd.categoriesSeeded';

/** Adds the default categories only once per database. So a default that the teacher did not want does not come back. */
export function seedCategoriesOnce(db: Db): void {
  if (hasSetting(db, SEEDED)) return;
  inTransaction(db, () => {
    for (const [sort, name] of DEFAULT_PD_CATEGORIES.entries())
      if (!isTaken(db, name)) insertCategory(db, name, sort);
    writeSetting(db, SEEDED, true);
  });
}

export function listCategories(db: Db, includeRetired = false): PdCategory[] {
  return sql<Omit<PdCategory, 'active'> & { active: 0 | 1 }>(
    db,
    'SELECT id, name, sort, active FROM pd_category WHERE active = 1 OR ? ORDER BY active DESC, sort, name',
  )
    .all(Number(includeRetired))
    .map((category) => ({ ...category, active: category.active === 1 }));
}

const isTaken = (db: Db, name: string) =>
  sql(db, 'SELECT 1 FROM pd_category WHERE name = ?').get(name) !== undefined;

function insertCategory(db: Db, name: string, sort: number): PdCategory {
  const category = { id: randomUUID(), name, sort };
  sql(
    db,
    'INSERT INTO pd_category (id, name, sort, created_at, updated_at) VALUES (:id, :name, :sort, :now, :now)',
  ).run({ ...category, now: nowIso() });
  return { ...category, active: true };
}

export function createCategory(db: Db, typed: string): PdCategory {
  const name = typed.trim();
  if (!name) throw new PdError('A category needs a name.');
  if (isTaken(db, name)) throw new PdError(`There is already a category called “${name}”.`);
  const { next } = sql<{ next: number }>(
    db,
    'SELECT coalesce(max(sort) + 1, 0) AS next FROM pd_category',
  ).get() as { next: number };
  return insertCategory(db, name, next);
}
