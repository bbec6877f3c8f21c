import { randomUUID } from 'node:crypto';
import type { BehaviorKind } from '#shared/behavior/kinds';
import type { BehaviorCategory } from '#shared/behavior/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { BehaviorError } from './error';

const DEFAULT_CATEGORIES = {
  incident: [
    'Disruption',
    'Unsafe behavior',
    'Unkind words or actions',
    'Property',
    'Refusal to participate',
    'Other',
  ],
  positive: ['Kindness', 'Effort and persistence', 'Leadership', 'Improvement', 'Helping others'],
};

/** Gives a new school year its behavior categories. A year that has any keeps them as they are. */
export function seedCategories(db: Db, yearId: string): void {
  if (sql(db, 'SELECT 1 FROM behavior_category WHERE year_id = ?').get(yearId)) return;
  const now = nowIso();
  inTransaction(db, () => {
    for (const [kind, names] of Object.entries(DEFAULT_CATEGORIES))
      names.forEach((name, sort) => {
        sql(
          db,
          `INSERT INTO behavior_category (id, year_id, name, kind, sort, created_at, updated_at)
           VALUES (:id, :yearId, :name, :kind, :sort, :now, :now)`,
        ).run({ id: randomUUID(), yearId, name, kind, sort, now });
      });
  });
}

/** Incidents first, each kind in the teacher's order. */
export function listCategories(db: Db, yearId: string, kind?: BehaviorKind): BehaviorCategory[] {
  return sql<BehaviorCategory>(
    db,
    `SELECT id, name, kind, sort FROM behavior_category
     WHERE year_id = :yearId AND active = 1 AND (:kind IS NULL OR kind = :kind)
     ORDER BY kind, sort, name`,
  ).all({ yearId, kind: kind ?? null });
}

export function createCategory(
  db: Db,
  yearId: string,
  category: { name: string; kind: BehaviorKind },
): BehaviorCategory {
  const name = category.name.trim();
  if (!name) throw new BehaviorError('A category needs a name.');
  return sql<BehaviorCategory>(
    db,
    `INSERT INTO behavior_category (id, year_id, name, kind, sort, created_at, updated_at)
     SELECT :id, :yearId, :name, :kind, coalesce(max(sort) + 1, 0), :now, :now
     FROM behavior_category WHERE year_id = :yearId AND kind = :kind
     RETURNING id, name, kind, sort`,
  ).get({ id: randomUUID(), yearId, name, kind: category.kind, now: nowIso() }) as BehaviorCategory;
}
