import { copyFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import {
  assertForeignKeysIntact,
  assertPinnedPragmas,
  DatabaseKeyError,
  openDatabase,
  refreshPlannerStatistics,
} from './connection';
import { TEST_KEY, testDatabase } from './testing';

const KEY_SENTENCE =
  'This database could not be opened with the key on this computer. If you moved the data here from another machine, restore from a backup using your recovery passphrase.';

let folder: string;
let path: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-connection-'));
  path = join(folder, 'data.sqlite3');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/** Writes a database as another program would, or with another key. */
function written(...pragmas: string[]): void {
  const db = new Database(path);
  for (const pragma of pragmas) db.pragma(pragma);
  db.exec("CREATE TABLE diary (line); INSERT INTO diary VALUES ('Ana was kind today')");
  db.close();
}

const cipher = ["cipher = 'sqlcipher'", 'legacy = 4'];
const hex = Buffer.from(TEST_KEY).toString('hex');

describe('opening a database', () => {
  it('opens what the same key wrote, and leaves nothing readable on disk', () => {
    const db = openDatabase(path, { key: TEST_KEY });
    db.exec("CREATE TABLE diary (line); INSERT INTO diary VALUES ('Ana was kind today')");
    db.close();
    const bytes = readFileSync(path).toString('latin1');
    expect(bytes).not.toContain('SQLite format 3');
    expect(bytes).not.toContain('kind today');

    const again = openDatabase(path, { key: TEST_KEY, mustExist: true });
    expect(again.prepare('SELECT line FROM diary').pluck().all()).toEqual(['Ana was kind today']);
    again.close();
  });

  it.each([
    ['another key', () => written(...cipher, `key = "x'${'ab'.repeat(32)}'"`)],
    ['the same digits taken as a passphrase', () => written(...cipher, `key = '${hex}'`)],
    ['no encryption at all', () => written()],
    ['random bytes', () => writeFileSync(path, Buffer.from('not a database'.repeat(1000)))],
  ])('refuses a file written with %s and leaves it as it is', (_, write) => {
    write();
    const before = readFileSync(path);
    expect(() => openDatabase(path, { key: TEST_KEY })).toThrow(new DatabaseKeyError(KEY_SENTENCE));
    expect(readFileSync(path).equals(before)).toBe(true);
    expect(readdirSync(folder)).toEqual(['data.sqlite3']);
  });

  it('spares the last writes before a crash when the key is wrong', () => {
    const db = openDatabase(path, { key: TEST_KEY });
    db.exec('CREATE TABLE diary (line)');
    const crashed = join(folder, 'crashed.sqlite3');
    for (const file of ['', '-wal']) copyFileSync(path + file, crashed + file);
    db.close();

    expect(() => openDatabase(crashed, { key: new Uint8Array(32) })).toThrow(DatabaseKeyError);
    const recovered = openDatabase(crashed, { key: TEST_KEY });
    expect(recovered.prepare('SELECT count(*) FROM diary').pluck().get()).toBe(0);
    recovered.close();
  });

  it.each([31, 33])('refuses a key of %i bytes before any file is made', (length) => {
    expect(() => openDatabase(path, { key: new Uint8Array(length) })).toThrow(
      `database key must be 32 bytes, got ${length}`,
    );
    expect(readdirSync(folder)).toEqual([]);
  });

  it('hands out no connection whose settings did not take', () => {
    const db = testDatabase();
    db.pragma('temp_store = FILE');
    expect(() => assertPinnedPragmas(db)).toThrow('temp_store is 1, expected MEMORY (2).');
    db.pragma('foreign_keys = OFF');
    expect(() => assertPinnedPragmas(db)).toThrow('foreign_keys is 0, expected 1.');
  });
});

describe('planner statistics', () => {
  it.each([
    { recorded: 100, rows: 400, stale: true },
    { recorded: 100, rows: 399, stale: false },
    { recorded: 100, rows: 25, stale: true },
    { recorded: 100, rows: 26, stale: false },
    { recorded: 0, rows: 3, stale: false },
  ])('$recorded recorded rows, $rows real ones: stale is $stale', ({ recorded, rows, stale }) => {
    const db = openDatabase(path, { key: TEST_KEY });
    db.exec(`
      CREATE TABLE day (n INTEGER); CREATE INDEX day_n ON day (n);
      CREATE TABLE "a ""quoted"" name" (n); INSERT INTO "a ""quoted"" name" VALUES (1);
      INSERT INTO day VALUES (1); ANALYZE;
      WITH RECURSIVE k (n) AS (SELECT 2 UNION ALL SELECT n + 1 FROM k WHERE n < ${rows}) INSERT INTO day SELECT n FROM k;
      UPDATE sqlite_stat1 SET stat = '${recorded} 1' WHERE tbl = 'day';
      UPDATE sqlite_stat1 SET stat = '900' WHERE tbl <> 'day';`);
    db.close();
    // A new connection, because `optimize` only looks at tables that its own connection has used.
    const nextDay = openDatabase(path, { key: TEST_KEY });
    expect(refreshPlannerStatistics(nextDay).analyzed).toEqual(stale ? ['day'] : []);
    nextDay.close();
  });
});

it('counts every broken reference and lists five', () => {
  const db = testDatabase();
  db.pragma('foreign_keys = OFF');
  const insert = db.prepare("INSERT INTO subject VALUES (?, 'gone', ?, 0, 1, '', '')");
  for (let n = 0; n < 12; n++) insert.run(`s${n}`, `Subject ${n}`);
  let message = '';
  try {
    assertForeignKeysIntact(db);
  } catch (error) {
    message = (error as Error).message;
  }
  expect(message).toMatch(/^foreign_key_check found 12 violation\(s\) in "main": \[/);
  expect(JSON.parse(message.slice(message.indexOf('[')))).toHaveLength(5);
});
