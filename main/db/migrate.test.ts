import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { openDatabase, setUserVersion, userVersion } from './connection';
import { BlockingReviewRequired, loadMigrations, migrate } from './migrate';
import type { Db } from './sql';
import { TEST_KEY } from './testing';

let folder: string;
let db: Db;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-migrate-'));
  db = openDatabase(join(folder, 'data.sqlite3'), { key: TEST_KEY });
});
afterEach(() => {
  db.close();
  rmSync(folder, { recursive: true, force: true });
});

function files(contents: Record<string, string>) {
  for (const [name, text] of Object.entries(contents)) writeFileSync(join(folder, name), text);
  return loadMigrations(folder);
}
const tables = () => db.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all();

describe('reading the schema files', () => {
  it('takes the numbered ones in order and ignores the rest', () => {
    const loaded = files({
      '002-roster.sql': '',
      '001_core.sql': '',
      'README.md': '',
      '01_x.sql': '',
      '003_x.SQL': '',
    });
    expect(loaded.map(({ version, name }) => [version, name])).toEqual([
      [1, 'core'],
      [2, 'roster'],
    ]);
    expect(loadMigrations(join(folder, 'nowhere'))).toEqual([]);
  });

  it.each([
    [{ '005_a.sql': '', '005_b.sql': '' }, 'duplicate migration version 5 (b)'],
    [{ '000_init.sql': '' }, 'migration version must be >= 1, got 0'],
    [{ '001_a.sql': 'SELECT 1;\n  begin transaction ;' }, 'migration 1 (a) contains transaction control.'],
    [{ '001_a.sql': 'COMMIT;' }, 'migration 1 (a) contains transaction control.'],
  ])('refuses %j', (contents, message) => {
    expect(() => files(contents)).toThrow(message);
  });

  it('knows a trigger body and a comment from transaction control', () => {
    const text =
      '-- BEGIN;\nCREATE TRIGGER t AFTER INSERT ON a\nBEGIN\n  SELECT 1;\nEND;\nSELECT 1; --\n-- COMMIT;';
    expect(files({ '001_a.sql': text })).toHaveLength(1);
  });
});

describe('migrating', () => {
  it('runs what is pending, asking before each step', () => {
    const asked: [number, number][] = [];
    const migrations = files({ '001_a.sql': 'CREATE TABLE a (x);', '002_b.sql': 'CREATE TABLE b (x);' });
    const beforeEach = ({ version }: { version: number }, current: number) => asked.push([version, current]);
    expect(migrate(db, migrations.slice(0, 1), { beforeEach }).applied).toEqual([{ version: 1, name: 'a' }]);
    expect(migrate(db, migrations, { beforeEach })).toEqual({
      from: 1,
      to: 2,
      applied: [{ version: 2, name: 'b' }],
    });
    expect(asked).toEqual([
      [1, 0],
      [2, 1],
    ]);
  });

  it('leaves a failed step undone to its first statement, and the steps before it done', () => {
    const migrations = files({
      '001_a.sql': 'CREATE TABLE a (x UNIQUE); INSERT INTO a VALUES (1);',
      '002_b.sql': 'CREATE TABLE b (x); INSERT INTO a VALUES (2); INSERT INTO a VALUES (1);',
    });
    expect(() => migrate(db, migrations)).toThrow('UNIQUE constraint failed');
    expect(userVersion(db)).toBe(1);
    expect(tables()).toEqual(['a']);
    expect(db.prepare('SELECT x FROM a').pluck().all()).toEqual([1]);
  });

  it('refuses data of a newer version and changes nothing', () => {
    setUserVersion(db, 31);
    expect(() => migrate(db, files({ '030_a.sql': 'CREATE TABLE a (x);' }))).toThrow(
      'This data was created by a newer version of Orvane (schema 31; this app knows 30). Update the app to open it.',
    );
    expect(tables()).toEqual([]);
  });

  it.each([
    ['DROP TABLE a;', ['\\bDROP\\s+TABLE\\b']],
    [
      'ALTER TABLE a RENAME COLUMN x TO y; update a set y = 1;',
      ['\\bALTER\\s+TABLE\\s+\\S+\\s+RENAME\\b', '\\bUPDATE\\s+\\S+\\s+SET\\b'],
    ],
    ['DELETE FROM a;', ['\\bDELETE\\s+FROM\\b']],
    ['ALTER TABLE a DROP COLUMN x;', ['\\bDROP\\s+COLUMN\\b']],
  ])('runs "%s" only when it was reviewed', (statement, rules) => {
    const asked: number[] = [];
    const beforeEach = ({ version }: { version: number }) => asked.push(version);
    const a = 'CREATE TABLE a (x, z); -- DROP TABLE a';
    const unreviewed = files({ '001_a.sql': a, '002_b.sql': statement });
    let refused: unknown;
    try {
      migrate(db, unreviewed, { beforeEach });
    } catch (error) {
      refused = error;
    }
    expect(refused).toBeInstanceOf(BlockingReviewRequired);
    expect((refused as Error).message).toContain(
      `Migration 2 (b) contains destructive or transformative statements [${rules.join(', ')}] and carries no reviewed marker.`,
    );
    expect(asked).toEqual([1]);

    const reviewed = files({ '002_b.sql': `-- PELLWICK: destructive reviewed #12\n${statement}` });
    expect(migrate(db, reviewed).to).toBe(2);
  });
});
