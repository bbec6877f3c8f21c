import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { DatabaseKeyError, openDatabase, userVersion } from '../db/connection';
import type { Db } from '../db/sql';
import { classroom, TEST_KEY, testDatabase } from '../db/testing';
import {
  assertRegistryComplete,
  assertSnapshotIntegrity,
  buildSnapshot,
  qualifyForSchema,
  readRegistry,
} from './snapshot';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane o'clock-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

function content(db: Db) {
  const { tables } = readRegistry(db, 0);
  return tables.map(({ name }) => [name, db.prepare(`SELECT * FROM "${name}" ORDER BY rowid`).all()]);
}

describe('a snapshot', () => {
  it('holds every row and object of the database, in the order they were written, under the same key', () => {
    const db = testDatabase();
    classroom(db);
    const tempPath = join(folder, 'copy');
    writeFileSync(tempPath, 'left behind by a crash');

    const result = buildSnapshot({ sourcePath: db.name, tempPath, key: TEST_KEY });

    const copy = openDatabase(tempPath, { key: TEST_KEY, mustExist: true, journalMode: 'DELETE' });
    expect(content(copy)).toEqual(content(db));
    expect(userVersion(copy)).toBe(userVersion(db));
    const objects =
      "SELECT type, name, sql FROM sqlite_master WHERE name NOT LIKE 'sqlite_stat%' ORDER BY type, name";
    expect(copy.prepare(objects).all()).toEqual(db.prepare(objects).all());
    copy.close();
    expect(result.rows).toBeGreaterThan(10);
    expect(readdirSync(folder)).toEqual(['copy']);
    expect(() => assertSnapshotIntegrity(tempPath, new Uint8Array(32), 1)).toThrow(DatabaseKeyError);
  });

  it('copies parents before children whatever order they were made in, and fires no trigger', () => {
    const sourcePath = join(folder, 'source');
    const db = openDatabase(sourcePath, { key: TEST_KEY });
    db.exec(`
      CREATE TABLE child (id INTEGER PRIMARY KEY, parent TEXT NOT NULL REFERENCES "Parent"(id), twin REFERENCES child(id));
      CREATE TABLE parent (id TEXT PRIMARY KEY);
      INSERT INTO parent VALUES ('p');
      INSERT INTO child VALUES (1, 'p', 2), (2, 'p', 1);
      CREATE TRIGGER frozen BEFORE INSERT ON child BEGIN SELECT RAISE(ABORT, 'frozen'); END;`);
    db.close();
    const tempPath = join(folder, 'copy');
    expect(buildSnapshot({ sourcePath, tempPath, key: TEST_KEY })).toMatchObject({ tables: 2, rows: 3 });
  });

  it('leaves nothing behind when the data is broken, and the live connection untouched', () => {
    const db = testDatabase();
    classroom(db);
    db.pragma('foreign_keys = OFF');
    db.prepare("UPDATE enrollment SET section_id = 'gone'").run();
    const tempPath = join(folder, 'copy');
    expect(() => buildSnapshot({ sourcePath: db.name, tempPath, key: TEST_KEY })).toThrow(/FOREIGN KEY/);
    expect(readdirSync(folder)).toEqual([]);
    db.prepare("UPDATE student SET notes_to_self = 'still writable'").run();
  });

  it('cannot be made of a database that is not there', () => {
    const sourcePath = join(folder, 'none');
    expect(() => buildSnapshot({ sourcePath, tempPath: join(folder, 'copy'), key: TEST_KEY })).toThrow(
      `snapshot source database does not exist: ${sourcePath}`,
    );
    expect(existsSync(sourcePath)).toBe(false);
  });
});

it('refuses a registry that lacks an object of the schema', () => {
  const db = testDatabase();
  const registry = readRegistry(db, 30);
  const [dropped] = registry.triggers.splice(0, 1);
  expect(() => assertRegistryComplete(db, registry)).toThrow(
    `DDL registry is incomplete for schema 30: trigger ${dropped?.name}.`,
  );
});

it('names the object inside the schema and changes nothing else', () => {
  expect(qualifyForSchema('create unique index "i" ON t (a)', 'snap')).toBe(
    'create unique index snap."i" ON t (a)',
  );
  expect(qualifyForSchema('SELECT 1', 'snap')).toBe('SELECT 1');
});
