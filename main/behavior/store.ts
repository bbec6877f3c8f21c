import { randomUUID } from 'node:crypto';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';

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
