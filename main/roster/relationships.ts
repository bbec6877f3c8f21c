/*
 * Holds the declared list of references to student(id) against the live SQLite schema, and hands
 * out the parts of that list that a merge needs. The check walks the database first, through
 * tables, their foreign keys, unique indexes and triggers, and then walks the registry for
 * declarations that the database did not confirm. Problems are gathered as sentences and thrown
 * together in one error. The code only reads the schema and keeps no state between calls.
 */
import { type Db, sql } from '../db/sql';
import { type CollisionPolicy, STUDENT_RELATIONSHIPS, type StudentRelationship } from './relationship-list';

/**
 * A trigger could refuse what a merge writes. In the registry, `handledBy` names the check that prevents this. These are the
 * checks that are in other modules.
 */
export const EXTERNAL_GUARDS: Record<string, string> = {
  'append-only-freeze':
    'assertAppendOnlyFrozen: the trigger lets through exactly the columns that a merge has to write.',
};

/**
 * Keeps the single sentences in `problems` for callers that inspect them, and joins them into the
 * message for people who read the log.
 */
export class RegistryIncomplete extends Error {
  override name = 'RegistryIncomplete';

  constructor(readonly problems: string[]) {
    super(
      `The student relationship registry does not match the database schema:\n${problems.map((problem) => `  - ${problem}\n`).join('')}\n` +
        'Every table referencing student(id) must declare its foreign key, a collision policy for every unique key involving student_id, AND a disposition for every trigger on the table (src/main/roster/relationships). A merge cannot be trusted otherwise.',
    );
  }
}

/**
 * Returns a new array, since `filter` copies before `sort` works in place, and so the shared
 * registry keeps its order. Names are compared with `<`, which does not depend on the locale.
 * Declarations of the same table stay in registry order because the sort is stable.
 */
export function reparentableRelationships(
  registry: readonly StudentRelationship[] = STUDENT_RELATIONSHIPS,
): StudentRelationship[] {
  return registry
    .filter(({ reparent }) => reparent)
    .sort((a, b) => (a.table < b.table ? -1 : a.table > b.table ? 1 : 0));
}

/**
 * An index belongs to a table, not to one of its columns, so the keys of all declarations of the
 * table are searched together. The result is undefined if none of them names the index.
 */
export function collisionPolicyFor(
  table: string,
  indexName: string,
  registry: readonly StudentRelationship[] = STUDENT_RELATIONSHIPS,
): CollisionPolicy | undefined {
  return registry
    .filter((declaration) => declaration.table === table)
    .flatMap(({ uniqueKeys }) => uniqueKeys)
    .find((key) => key.indexName === indexName);
}

/**
 * Compares the registry with the actual schema, and throws if they differ. If a table were missing in the registry, a merge
 * would leave its rows under the merged id, or fail halfway.
 */
export function assertRegistryComplete(
  db: Db,
  registry: readonly StudentRelationship[] = STUDENT_RELATIONSHIPS,
): void {
  // The key is the pair, because one table can refer to student through several columns, as
  // `behavior_mention` does with student_id and owner_student_id.
  const declared = new Map(registry.map((declaration) => [pairOf(declaration), declaration]));
  const seen = new Set<string>();
  // A set, so that a table with two student columns has its triggers checked once and not reported
  // twice.
  const tables = new Set<string>();
  const problems: string[] = [];

  for (const table of userTables(db)) {
    for (const { from: column, to } of studentKeys(db, table)) {
      const declaration = declared.get(pairOf({ table, column }));
      seen.add(pairOf({ table, column }));
      tables.add(table);
      // Unique indexes are compared only for a declared foreign key. An undeclared one gives a
      // single problem here, and its indexes are looked at once it has been declared.
      if (declaration) problems.push(...uniqueKeyProblems(db, declaration));
      else {
        problems.push(
          `table "${table}" has a FOREIGN KEY ${column} -> student(${to ?? 'id'}) but is not in the registry`,
        );
      }
    }
  }
  // Undeclared tables are included. Their list of declarations is empty, so each trigger they
  // carry is reported as well.
  for (const table of tables) {
    problems.push(
      ...triggerProblems(
        db,
        table,
        registry.filter((declaration) => declaration.table === table),
      ),
    );
  }
  // The opposite direction: what remains unseen is a declaration whose table, column or foreign
  // key does not exist in the database.
  for (const [pair, { table, column }] of declared) {
    if (!seen.has(pair)) {
      problems.push(
        `registry declares "${table}"."${column}" -> student(id), but the database has no such FOREIGN KEY`,
      );
    }
  }
  if (problems.length > 0) throw new RegistryIncomplete(problems);
}

function pairOf({ table, column }: { table: string; column: string }): string {
  return `${table}.${column}`;
}

/**
 * In LIKE, `_` matches any character, so it is escaped to exclude just the names that begin with
 * `sqlite_`, which SQLite reserves for itself. Sorting by name gives the problems a stable order.
 */
export function userTables(db: Db): string[] {
  return sql<{ name: string }>(
    db,
    `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY name`,
  )
    .all()
    .map(({ name }) => name);
}

/**
 * `to` is null when the schema says `REFERENCES student` without naming a column. The reference
 * then means the primary key, and the caller prints it as `id`.
 */
function studentKeys(db: Db, table: string): { from: string; to: string | null }[] {
  return sql<{ from: string; to: string | null }>(
    db,
    `SELECT "from", "to" FROM pragma_foreign_key_list(?) WHERE "table" = 'student'`,
  ).all(table);
}

/**
 * The list also contains the indexes that SQLite makes for PRIMARY KEY and UNIQUE constraints,
 * with names such as `sqlite_autoindex_student_alias_1`. The registry has to use those names for
 * them. Returning a string adds one problem, and returning an empty array adds none.
 */
function uniqueKeyProblems(db: Db, { table, column, uniqueKeys }: StudentRelationship): string[] {
  return sql<{ index: string }>(db, 'SELECT name AS "index" FROM pragma_index_list(?) WHERE "unique" = 1')
    .all(table)
    .flatMap(({ index }) => {
      const columns = sql<{ name: string | null }>(db, 'SELECT name FROM pragma_index_info(?) ORDER BY seqno')
        .all(index)
        .map(({ name }) => name);
      // This has to come before the search for the column: an expression may use the column, yet
      // its name is reported as null.
      if (columns.includes(null)) {
        return `table "${table}" has unique index "${index}" containing an EXPRESSION column, which PRAGMA index_info reports as unnamed. This walk cannot tell whether it involves ${column}, so it cannot certify a collision policy for it. Rewrite the index over plain columns (a partial index does the same job).`;
      }
      // Moving rows to another student does not change the values in such an index, so it needs no
      // policy.
      if (!columns.includes(column)) return [];
      const policy = uniqueKeys.find(({ indexName }) => indexName === index);
      if (!policy) {
        return `table "${table}" has unique index "${index}" (${columns.join(', ')}) involving ${column}, but the registry declares no collision policy for it`;
      }
      // The order counts, too: (student_id, assignment_id) does not match an index over
      // (assignment_id, student_id).
      if (policy.columns.join() !== columns.join()) {
        return `registry policy for "${table}"."${index}" claims columns (${policy.columns.join(', ')}) but the database has (${columns.join(', ')})`;
      }
      return [];
    });
}

function triggerProblems(db: Db, table: string, declarations: StudentRelationship[]): string[] {
  const declared = new Map(
    declarations.flatMap(({ triggers = [] }) => triggers).map((trigger) => [trigger.name, trigger]),
  );
  // A handler counts only if it is an external guard or an overlap constraint declared for this
  // same table. A constraint name from another table is refused.
  const guards = new Set([
    ...Object.keys(EXTERNAL_GUARDS),
    ...declarations
      .flatMap(({ overlapKeys = [] }) => overlapKeys)
      .map(({ constraintName }) => constraintName),
  ]);
  const live = sql<{ name: string }>(
    db,
    `SELECT name FROM sqlite_master WHERE type = 'trigger' AND tbl_name = ? ORDER BY name`,
  )
    .all(table)
    .map(({ name }) => name);

  const problems = live.flatMap((name) => {
    const trigger = declared.get(name);
    if (!trigger) {
      return `table "${table}" references student(id) and carries trigger "${name}", but the registry declares no disposition for it — say whether it constrains merge or is merge-irrelevant, and why`;
    }
    // Other dispositions need no handler. A trigger that constrains the merge must pass both of
    // the following tests.
    if (trigger.disposition !== 'constrains-merge') return [];
    if (!trigger.handledBy) {
      return `trigger "${name}" on "${table}" is declared constrains-merge but names nothing in handledBy`;
    }
    if (!guards.has(trigger.handledBy)) {
      return `trigger "${name}" on "${table}" claims to be handled by "${trigger.handledBy}", which is neither an overlapKeys constraint on that table nor a known external guard`;
    }
    return [];
  });
  // Declared triggers that the table does not carry, for example after a migration dropped or
  // renamed one. They are listed after the problems of the live triggers.
  const missing = [...declared.keys()]
    .filter((name) => !live.includes(name))
    .map((name) => `registry declares trigger "${name}" on "${table}", but the database has no such trigger`);
  return [...problems, ...missing];
}
