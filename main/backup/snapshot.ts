import { existsSync } from 'node:fs';
import Database from 'better-sqlite3-multiple-ciphers';
import {
  applyPinnedPragmas,
  assertForeignKeysIntact,
  openDatabase,
  rawKeyLiteral,
  setUserVersion,
  userVersion,
} from '../db/connection';
import type { Db } from '../db/sql';
import { deleteRetrying } from '../disk';

/**
 * A complete, encrypted copy of the database at one instant. It is made by attaching a second keyed file and
 * filling it from the schema's own statements: the engine's backup and export calls bypass the pinned cipher
 * settings. After a restore the schema comes from an outside file, so names are quoted and every statement is
 * prepared by itself.
 */

export interface SchemaObject {
  kind: 'table' | 'index' | 'view' | 'trigger';
  name: string;
  tableName: string;
  sql: string;
}

export interface SchemaRegistry {
  schemaVersion: number;
  tables: SchemaObject[];
  indexes: SchemaObject[];
  views: SchemaObject[];
  triggers: SchemaObject[];
}

export interface SnapshotOptions {
  sourcePath: string;
  tempPath: string;
  key: Uint8Array;
}

export interface SnapshotResult {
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

/** All but the engine's own bookkeeping and what it makes by itself, which has no statement. */
function schemaObjects(db: Db, schema: string): SchemaObject[] {
  const rows = db
    .prepare(
      `SELECT type AS kind, name, tbl_name AS tableName, sql FROM ${quoted(schema)}.sqlite_master
       WHERE type IN ('table', 'index', 'view', 'trigger') AND sql IS NOT NULL ORDER BY rowid`,
    )
    .all() as SchemaObject[];
  return rows.filter((object) => !object.name.startsWith('sqlite_'));
}

/** Parents first, since foreign keys are enforced while the rows are copied. */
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

/** The gate against a schema change that adds something the copy would not carry. */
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

/** The statement with its object named inside this schema. What an index or trigger is on resolves there too. */
export function qualifyForSchema(createStatement: string, schema: string): string {
  return createStatement.replace(CREATE_NAME, (start) => `${start}${schema}.`);
}

export function buildSnapshot({ sourcePath, tempPath, key }: SnapshotOptions): SnapshotResult {
  removeTemp(tempPath);
  if (!existsSync(sourcePath)) throw new Error(`snapshot source database does not exist: ${sourcePath}`);

  let db: Db | undefined;
  let result: SnapshotResult;
  try {
    // An attached file inherits how the connection was opened, so it must be allowed to create files.
    db = new Database(sourcePath);
    applyPinnedPragmas(db, key);
    result = copyDatabase(db, tempPath, key);
    db.close();
    assertSnapshotIntegrity(tempPath, key, result.schemaVersion);
  } catch (error) {
    // Closing rolls back and detaches. It comes first, so that no open handle keeps the file alive.
    db?.close();
    removeTemp(tempPath);
    throw error;
  }
  return result;
}

function copyDatabase(db: Db, tempPath: string, key: Uint8Array): SnapshotResult {
  const run = (statement: string) => db.prepare(statement).run();
  const schemaVersion = userVersion(db);
  const registry = readRegistry(db, schemaVersion);
  assertRegistryComplete(db, registry);

  run(`ATTACH DATABASE '${tempPath.replaceAll("'", "''")}' AS ${SNAP} KEY "${rawKeyLiteral(key)}"`);
  // Room for the pages that are still being filled, or each is encrypted and written several times.
  db.pragma(`${SNAP}.cache_size = -65536`);
  run('BEGIN IMMEDIATE');
  for (const table of registry.tables) run(qualifyForSchema(table.sql, SNAP));
  let rows = 0;
  for (const { name } of registry.tables) {
    const table = quoted(name);
    // In the order they were written, which is the last word in several sorted lists.
    rows += run(`INSERT INTO ${SNAP}.${table} SELECT * FROM main.${table} ORDER BY rowid`).changes;
  }
  // Triggers come last: none may act on the rows that are being preserved.
  for (const { sql } of [...registry.indexes, ...registry.views, ...registry.triggers])
    run(qualifyForSchema(sql, SNAP));
  setUserVersion(db, schemaVersion, SNAP);
  assertForeignKeysIntact(db, SNAP);
  run('COMMIT');
  run(`DETACH DATABASE ${SNAP}`);
  return { schemaVersion, tables: registry.tables.length, rows };
}

export function assertSnapshotIntegrity(path: string, key: Uint8Array, expectedVersion: number): void {
  const db = openDatabase(path, { key, mustExist: true, journalMode: 'DELETE' });
  try {
    const verdict = db.pragma('integrity_check', { simple: true });
    if (verdict !== 'ok') throw new Error(`snapshot failed integrity_check: ${verdict}`);
    const version = userVersion(db);
    if (version !== expectedVersion)
      throw new Error(`snapshot user_version is ${version}, expected ${expectedVersion}`);
    assertForeignKeysIntact(db);
  } finally {
    db.close();
  }
}

/** Deletes a temporary database with its side files. */
export function removeTemp(path: string): void {
  for (const suffix of ['', '-wal', '-shm', '-journal']) deleteRetrying(path + suffix);
}

function quoted(name: string): string {
  return `"${name.replaceAll('"', '""')}"`;
}
