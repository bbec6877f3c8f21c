import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openDatabase } from '../main/db/connection';
import { loadMigrations, migrate } from '../main/db/migrate';
import type { Db } from '../main/db/sql';
import { openSample } from '../sample';

/** Runs `measure` on an empty database, encrypted and with the newest schema. Deletes it afterwards. */
export function withDatabase<T>(measure: (db: Db) => T): T {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
  const db = openDatabase(join(folder, 'bench.sqlite3'), { key: randomBytes(32) });
  try {
    migrate(db, loadMigrations('db/migrations'));
    return measure(db);
  } finally {
    db.close();
    rmSync(folder, { recursive: true });
  }
}

/** Runs `measure` on the sample of six full classes, on the last day of the year. */
export function withSample<T>(measure: (db: Db) => T): T {
  const { db, close } = openSample({ size: 'measuring' });
  try {
    return measure(db);
  } finally {
    close();
  }
}

/** Returns how many statements `work` runs on the database. */
export function statementsOf(db: Db, work: () => void): number {
  const { prototype } = db.prepare('SELECT 1').constructor as {
    prototype: Record<'all' | 'get' | 'run', () => unknown>;
  };
  const { all, get, run } = prototype;
  let count = 0;
  const counting = (real: () => unknown) =>
    function (this: unknown, ...given: []) {
      count += 1;
      return real.apply(this, given);
    };
  Object.assign(prototype, { all: counting(all), get: counting(get), run: counting(run) });
  work();
  Object.assign(prototype, { all, get, run });
  return count;
}
