import { existsSync } from 'node:fs';
import Database from 'better-sqlite3-multiple-ciphers';
import {
  applyPinnedPragmas,
  assertForeignKeysIntact,
  openDatabase,
  quoted,
  rawKeyLiteral,
  setUserVersion,
  userVersion,
} from '../db/connection';
import type { Db } from '../db/sql';
import { deleteRetrying } from '../disk';
import { type Steps, toEnd } from '../steps';
import { blameBackupDisk, isDamage, readBack } from './backup-disk';

/**
 * Makes a complete, encrypted copy of the database at one moment. Attaches a second encrypted file, creates the same schema
 * in it and copies the rows, because SQLite's own backup and export functions bypass our cipher settings.
 *
 * After a restore, the schema comes from an outside file, and could contain SQL that does harm. So names are quoted, and
 * each statement is prepared separately: `prepare` refuses a text with a second statement.
 */

export interface SchemaObject {
  kind: 'table' | 'index' | 'view' | 'trigger';
  name: string;
  tableName: string;
  sql: string;
}

interface SchemaRegistry {
  schemaVersion: number;
  tables: SchemaObject[];
  indexes: SchemaObject[];
  views: SchemaObject[];
  triggers: SchemaObject[];
}

interface SnapshotOptions {
  sourcePath: string;
  tempPath: string;
  key: Uint8Array;
}

interface SnapshotResult {
  schemaVersion: number;
  tables: number;
  rows: number;
}

const SNAP = 'snap';

export function readRegistry(db: Db, schemaVersion: number, schema = 'main'): SchemaRegistry {
  const objects = schemaObjects(db, schema);
  const ofKind = (kind: SchemaObject['kind']) => objects.filter((object) => object.kind === kind);
  return {
    schemaVersion,
    tables: sortTablesByDependency(ofKind('table')),
    indexes: ofKind('index'),
    views: ofKind('view'),
    triggers: ofKind('trigger'),
  };
}

/** Leaves out SQLite's own tables, and the indexes that SQLite creates itself, which have no statement. */
export function schemaObjects(db: Db, schema = 'main'): SchemaObject[] {
  const rows = db
    .prepare(
      `SELECT type AS kind, name, tbl_name AS tableName, sql FROM ${quoted(schema)}.sqlite_master
       WHERE type IN ('table', 'index', 'view', 'trigger') AND sql IS NOT NULL ORDER BY rowid`,
    )
    .all() as SchemaObject[];
  return rows.filter(({ kind, name }) => kind !== 'table' || !name.startsWith('sqlite_'));
}

/** Sorts each table after the tables that its foreign keys refer to. The rows are copied in this order. */
export function sortTablesByDependency(tables: readonly SchemaObject[]): SchemaObject[] {
  const byName = new Map(tables.map((table) => [table.name.toLowerCase(), table]));
  const sorted: SchemaObject[] = [];
  const met = new Set<SchemaObject>();
  const visit = (table: SchemaObject) => {
    if (met.has(table)) return;
    met.add(table);
    for (const [, parent = ''] of table.sql.matchAll(/REFERENCES\s+["'`[]?([A-Za-z_][A-Za-z0-9_]*)/gi)) {
      const dependency = byName.get(parent.toLowerCase());
      if (dependency) visit(dependency);
    }
    sorted.push(table);
  };
  tables.forEach(visit);
  return sorted;
}

/** Throws if a schema change has added something that the copy would leave out. */
export function assertRegistryComplete(db: Db, registry: SchemaRegistry, schema = 'main'): void {
  const { tables, indexes, views, triggers } = registry;
  const known = new Set(
    [...tables, ...indexes, ...views, ...triggers].map((object) => object.name.toLowerCase()),
  );
  const missing = schemaObjects(db, schema).filter((object) => !known.has(object.name.toLowerCase()));
  if (missing.length === 0) return;
  const names = missing.map((object) => `${object.kind} ${object.name}`).join(', ');
  throw new Error(
    `DDL registry is incomplete for schema ${registry.schemaVersion}: ${names}. A backup built from this registry would be missing those objects.`,
  );
}

const CREATE_NAME =
  /^(\s*CREATE\s+(?:UNIQUE\s+)?(?:TEMP\s+|TEMPORARY\s+)?(?:TABLE|INDEX|VIEW|TRIGGER)\s+(?:IF\s+NOT\s+EXISTS\s+)?)(?=(["'`]?)[A-Za-z_][A-Za-z0-9_]*\2)/i;

/**
 * Puts the schema before the name of the new object. SQLite then looks in the same schema for the table of an index or
 * trigger.
 */
export function qualifyForSchema(createStatement: string, schema: string): string {
  return createStatement.replace(CREATE_NAME, (start) => `${start}${schema}.`);
}

export const buildSnapshot = (options: SnapshotOptions) => toEnd(buildSnapshotInSteps(options));

/** The copy holds the data as it is at the first step. Later changes are not in it. */
export function* buildSnapshotInSteps({ sourcePath, tempPath, key }: SnapshotOptions): Steps<SnapshotResult> {
  removeTemp(tempPath);
  if (!existsSync(sourcePath)) throw new Error(`snapshot source database does not exist: ${sourcePath}`);

  try {
    const result = yield* copyDatabase(sourcePath, tempPath, key);
    yield* readBack(assertIntegrityInSteps(tempPath, key, result.schemaVersion));
    return result;
  } catch (error) {
    removeTemp(tempPath);
    // SQLite does not say which of the two files is damaged. If the live data is whole, the copy is damaged.
    if (isDamage(error) && (yield* isWholeInSteps(sourcePath, key))) blameBackupDisk(error);
    throw error;
  }
}

function* copyDatabase(sourcePath: string, tempPath: string, key: Uint8Array): Steps<SnapshotResult> {
  // This connection must be allowed to create files: the attached file does not exist yet, and inherits the setting.
  const db = new Database(sourcePath);
  try {
    applyPinnedPragmas(db, key);
    return yield* copyThrough(db, tempPath, key);
  } finally {
    // Also rolls back an open transaction and detaches the copy.
    db.close();
  }
}

const ROWS_AT_ONCE = 500;

function* copyThrough(db: Db, tempPath: string, key: Uint8Array): Steps<SnapshotResult> {
  const run = (statement: string) => db.prepare(statement).run();
  const schemaVersion = userVersion(db);
  const registry = readRegistry(db, schemaVersion);
  assertRegistryComplete(db, registry);

  run(`ATTACH DATABASE '${tempPath.replaceAll("'", "''")}' AS ${SNAP} KEY "${rawKeyLiteral(key)}"`);
  // A cache of 8 MB has room for the pages that are still being filled. A larger one would also hold back finished pages
  // until the end, and writing them all at once would take long.
  db.pragma(`${SNAP}.cache_size = -8192`);
  // The copy itself is not flushed to the disk, but the archive that it becomes part of is.
  db.pragma(`${SNAP}.synchronous = OFF`);
  // The transaction only reads the live data, so the teacher can save meanwhile. All its reads see the data as it is at the
  // first one.
  run('BEGIN');
  setUserVersion(db, userVersion(db), SNAP);
  // A row can refer to a row that is copied later. So foreign keys are checked only at the end of the transaction.
  db.pragma('defer_foreign_keys = ON');
  for (const table of registry.tables) run(qualifyForSchema(table.sql, SNAP));
  let rows = 0;
  for (const { name } of registry.tables) {
    const table = quoted(name);
    const next = db.prepare(
      `SELECT max(rowid) AS last FROM
       (SELECT rowid FROM main.${table} WHERE rowid > ? ORDER BY rowid LIMIT ${ROWS_AT_ONCE})`,
    );
    // Copies the rows in the order in which they were written. Several lists use this order for rows that are otherwise
    // equal.
    const copy = db.prepare(
      `INSERT INTO ${SNAP}.${table} SELECT * FROM main.${table} WHERE rowid > ? AND rowid <= ? ORDER BY rowid`,
    );
    for (let done = Number.NEGATIVE_INFINITY; ; ) {
      const { last } = next.get(done) as { last: number | null };
      if (last === null) break;
      rows += copy.run(done, last).changes;
      done = last;
      yield;
    }
  }
  // Triggers are created last, so that none changes the copied rows.
  for (const { sql } of [...registry.indexes, ...registry.views, ...registry.triggers]) {
    run(qualifyForSchema(sql, SNAP));
    yield;
  }
  run('COMMIT');
  run(`DETACH DATABASE ${SNAP}`);
  return { schemaVersion, tables: registry.tables.length, rows };
}

export const assertSnapshotIntegrity = (path: string, key: Uint8Array, expectedVersion: number) =>
  toEnd(assertIntegrityInSteps(path, key, expectedVersion));

function* assertIntegrityInSteps(path: string, key: Uint8Array, expectedVersion: number): Steps<void> {
  const db = openDatabase(path, { key, mustExist: true, journalMode: 'DELETE' });
  try {
    const version = userVersion(db);
    if (version !== expectedVersion)
      throw new Error(`snapshot user_version is ${version}, expected ${expectedVersion}`);
    // Every row has already passed the check constraints when it was copied into this file.
    db.pragma('ignore_check_constraints = ON');
    yield* assertTablesWhole(db);
  } finally {
    db.close();
  }
}

function* assertTablesWhole(db: Db): Steps<void> {
  for (const { name } of readRegistry(db, userVersion(db)).tables) {
    yield;
    assertForeignKeysIntact(db, 'main', name);
    yield;
    const verdict = db.pragma(`integrity_check(${quoted(name)})`, { simple: true });
    if (verdict !== 'ok') throw new Error(`snapshot failed integrity_check: ${verdict}`);
  }
}

/** Returns false if the live data has damage that could have stopped the copy. */
function* isWholeInSteps(path: string, key: Uint8Array): Steps<boolean> {
  try {
    const db = openDatabase(path, { key, mustExist: true });
    try {
      yield* assertTablesWhole(db);
      return true;
    } finally {
      db.close();
    }
  } catch {
    return false;
  }
}

/** Deletes a temporary database with its side files. */
export function removeTemp(path: string): void {
  for (const suffix of ['', '-wal', '-shm', '-journal']) deleteRetrying(path + suffix);
}
