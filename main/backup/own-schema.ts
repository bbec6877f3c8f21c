import Database from 'better-sqlite3-multiple-ciphers';
import { userVersion } from '../db/connection';
import { type Migration, migrate } from '../db/migrate';
import type { Db } from '../db/sql';
import { type SchemaObject, schemaObjects } from './snapshot';

/**
 * Compares the database with what the migrations create for its version. Returns the first table, index, view or trigger
 * that was added, changed or removed. A trigger that somebody else added would run with everything that the teacher saves
 * from then on.
 */
export function foreignSchemaObject(db: Db, migrations: readonly Migration[]): string | undefined {
  const found = schemaObjects(db).map(described);
  const expected = schemaAt(userVersion(db), migrations).map(described);
  return (
    found.find((object) => !expected.includes(object)) ?? expected.find((object) => !found.includes(object))
  );
}

const described = ({ kind, name, tableName, sql }: SchemaObject) => `${kind} ${name} on ${tableName}: ${sql}`;

function schemaAt(version: number, migrations: readonly Migration[]): SchemaObject[] {
  const empty = new Database(':memory:');
  try {
    migrate(
      empty,
      migrations.filter((migration) => migration.version <= version),
    );
    return schemaObjects(empty);
  } finally {
    empty.close();
  }
}
