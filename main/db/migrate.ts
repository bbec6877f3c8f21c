import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { assertForeignKeysIntact, setUserVersion, userVersion } from './connection';
import { type Db, inTransaction } from './sql';

export interface Migration {
  version: number;
  name: string;
  sql: string;
  /** Names the review in which this migration was approved. If absent, the migration may not delete or rewrite rows. */
  destructiveReviewedRef?: string;
}

interface MigrationRun {
  from: number;
  to: number;
  applied: { version: number; name: string }[];
}

interface MigrateOptions {
  beforeEach?: (migration: Migration, currentVersion: number) => void;
}

const FILE_NAME = /^(\d{3,})[_-](.+)\.sql$/;
const REVIEWED = /--\s*pellwick:\s*destructive\s+reviewed\s+(\S+)/i;
const DESTRUCTIVE = [
  /\bDROP\s+TABLE\b/i,
  /\bDROP\s+COLUMN\b/i,
  /\bALTER\s+TABLE\s+\S+\s+RENAME\b/i,
  /\bDELETE\s+FROM\b/i,
  /\bUPDATE\s+\S+\s+SET\b/i,
];
// The semicolon is needed: a BEGIN without one starts the body of a trigger.
const TRANSACTION_CONTROL =
  /^\s*(BEGIN(\s+(TRANSACTION|DEFERRED|IMMEDIATE|EXCLUSIVE))?|(COMMIT|ROLLBACK)(\s+TRANSACTION)?)\s*;/im;

/** Thrown for a migration that deletes or rewrites stored rows and has not been reviewed. */
export class BlockingReviewRequired extends Error {
  override name = 'BlockingReviewRequired';

  constructor(migration: Migration, statements: string[]) {
    super(
      `Migration ${migration.version} (${migration.name}) contains destructive or transformative statements [${statements.join(', ')}] and carries no reviewed marker.\n\n` +
        'Rule 1: destructive/transformative migrations of populated tables are BLOCKING-REVIEW. ' +
        'Have the change reviewed; once it is approved, add the line "-- pellwick: destructive reviewed <reference of the review>" to the file.',
    );
  }
}

export function parseMigrationFilename(fileName: string): { version: number; name: string } | undefined {
  const [, version, name] = FILE_NAME.exec(fileName) ?? [];
  return version && name ? { version: Number(version), name } : undefined;
}

/** Reads the migrations of a folder, oldest first. Throws if any of them is malformed. */
export function loadMigrations(folder: string): Migration[] {
  if (!existsSync(folder)) return [];
  const migrations = readdirSync(folder)
    .sort()
    .flatMap((fileName): Migration[] => {
      const parsed = parseMigrationFilename(fileName);
      if (!parsed) return [];
      const text = readFileSync(join(folder, fileName), 'utf8');
      const reviewed = REVIEWED.exec(text)?.[1];
      return [{ ...parsed, sql: text, ...(reviewed && { destructiveReviewedRef: reviewed }) }];
    })
    .sort((a, b) => a.version - b.version);

  const seen = new Set<number>();
  for (const { version, name, sql } of migrations) {
    if (seen.has(version)) throw new Error(`duplicate migration version ${version} (${name})`);
    seen.add(version);
    if (version < 1) throw new Error(`migration version must be >= 1, got ${version}`);
    if (TRANSACTION_CONTROL.test(withoutComments(sql))) {
      throw new Error(
        `migration ${version} (${name}) contains transaction control. The runner wraps every migration in one transaction together with its version bump; a migration must not open or close one itself.`,
      );
    }
  }
  return migrations;
}

export function findDestructiveStatements(text: string): string[] {
  const statements = withoutComments(text);
  return DESTRUCTIVE.filter((rule) => rule.test(statements)).map((rule) => rule.source);
}

/** Brings the schema up to date. Each migration and its version number are saved together or not at all. */
export function migrate(db: Db, migrations: Migration[], options: MigrateOptions = {}): MigrationRun {
  const from = userVersion(db);
  const highest = migrations.at(-1)?.version ?? 0;
  if (from > highest) {
    throw new Error(
      `This data was created by a newer version of Orvane (schema ${from}; this app knows ${highest}). Update the app to open it.`,
    );
  }

  const applied: MigrationRun['applied'] = [];
  for (const migration of migrations.filter(({ version }) => version > from)) {
    const destructive = findDestructiveStatements(migration.sql);
    if (destructive.length > 0 && !migration.destructiveReviewedRef) {
      throw new BlockingReviewRequired(migration, destructive);
    }
    options.beforeEach?.(migration, userVersion(db));
    inTransaction(db, () => {
      db.exec(migration.sql);
      setUserVersion(db, migration.version);
    });
    applied.push({ version: migration.version, name: migration.name });
  }
  if (applied.length > 0) assertForeignKeysIntact(db);
  return { from, to: userVersion(db), applied };
}

function withoutComments(text: string): string {
  return text.replace(/--.*$/gm, '');
}
