import { createHash, randomUUID } from 'node:crypto';
import { copyFileSync, existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { openDatabase } from './connection';
import { loadMigrations, migrate } from './migrate';
import type { Db } from './sql';

export const TEST_KEY = new Uint8Array(32).fill(7);
export const MIGRATIONS_FOLDER = join(import.meta.dirname, '../../db/migrations');

/**
 * The real database, encrypted and at the newest schema, for one test. Call it inside a test or `beforeEach`;
 * it closes and removes itself when the test is over.
 *
 *     const db = testDatabase();
 *     const { yearId, sectionId, subjectId, studentIds } = classroom(db);
 */
export function testDatabase(): Db {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-db-'));
  const path = join(folder, 'test.sqlite3');
  copyFileSync(template(), path);
  const db = openDatabase(path, { key: TEST_KEY });
  // Nothing has to be flushed to the disk: that only matters in a power cut, and no test has one.
  db.pragma('synchronous = OFF');
  onTestFinished(() => {
    db.close();
    rmSync(folder, { recursive: true, force: true });
  });
  return db;
}

let templatePath: string | undefined;

/** Returns a migrated database file, which every test copies. After a change to a migration, a new file is made. */
function template(): string {
  if (templatePath) return templatePath;
  const migrations = loadMigrations(MIGRATIONS_FOLDER);
  const schema = createHash('sha256').update(JSON.stringify(migrations)).digest('hex').slice(0, 16);
  const path = join(tmpdir(), `orvane-template-${process.getuid?.() ?? 'user'}-${schema}.sqlite3`);
  if (!existsSync(path)) {
    // Test files run in parallel, so each builds its own file and then renames it.
    const building = `${path}.${randomUUID()}`;
    const db = openDatabase(building, { key: TEST_KEY, journalMode: 'DELETE' });
    migrate(db, migrations);
    db.close();
    renameSync(building, path);
  }
  templatePath = path;
  return path;
}

type Row = Record<string, string | number | null>;

/** Inserts a row directly, with times before the school year. Returns its id. */
export function insertRow(db: Db, table: string, given: Row): string {
  const now = '2026-08-20T08:00:00';
  const row = { id: randomUUID(), created_at: now, updated_at: now, ...given };
  const columns = Object.keys(row);
  db.prepare(`INSERT INTO ${table} (${columns}) VALUES (${columns.map((column) => `@${column}`)})`).run(row);
  return row.id;
}

export interface Classroom {
  yearId: string;
  /** The first quarter. */
  periodId: string;
  sectionId: string;
  subjectId: string;
  /** In class-list order: Ana Alvarez, Benjamin Brooks (goes by Benny), Chloe Chen, Dev Desai. */
  studentIds: [string, string, string, string];
}

/** A year in progress (2026-09-01 to 2027-06-30) with a homeroom class, one subject and four children in it. */
export function classroom(db: Db): Classroom {
  const firstDay = '2026-09-01';
  const [yearId, periodId, sectionId, subjectId] = [randomUUID(), randomUUID(), randomUUID(), randomUUID()];
  const insert = (table: string, row: Row) => insertRow(db, table, row);

  insert('school_year', {
    id: yearId,
    label: '2026–27',
    start_date: firstDay,
    end_date: '2027-06-30',
  });
  insert('grading_period', {
    id: periodId,
    year_id: yearId,
    label: 'Q1',
    sort: 1,
    start_date: firstDay,
    end_date: '2026-11-14',
  });
  insert('section', {
    id: sectionId,
    year_id: yearId,
    name: 'Room 12',
    grade_level: '4',
    is_homeroom: 1,
  });
  insert('subject', { id: subjectId, section_id: sectionId, name: 'Math' });

  const child = (first_name: string, last_name: string, preferred_name: string | null = null) => {
    const student_id = randomUUID();
    const enrollment_id = randomUUID();
    const place = { student_id, section_id: sectionId, year_id: yearId };
    insert('student', { id: student_id, first_name, last_name, preferred_name });
    insert('enrollment', { id: enrollment_id, join_date: firstDay, ...place });
    insert('homeroom_designation', { id: randomUUID(), enrollment_id, start_date: firstDay, ...place });
    return student_id;
  };
  return {
    yearId,
    periodId,
    sectionId,
    subjectId,
    studentIds: [
      child('Ana', 'Alvarez'),
      child('Benjamin', 'Brooks', 'Benny'),
      child('Chloe', 'Chen'),
      child('Dev', 'Desai'),
    ],
  };
}
