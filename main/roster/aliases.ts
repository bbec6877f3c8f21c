import { type Owned, ownedBy } from '../db/rows';
import { type Db, sql } from '../db/sql';

/*
 * The teacher can merge two records of one child. The id of the merged record stays valid for ever: new rows are stored
 * under the id of the surviving record (`resolveCanonical`), and a child's rows are read under all of the child's ids
 * (`aliasSetFor`).
 */

export const APPROXIMATE_TALLY_LABEL = 'approximate — duplicate-era records may overlap';
export const DUPLICATE_ERA_ANNOTATION = 'duplicate-era record';

/** Returns the id of the surviving record, or the same id if the record was never merged into another one. */
export function resolveCanonical(db: Db, studentId: string): string {
  const alias = sql<{ canonical_id: string }>(
    db,
    'SELECT canonical_id FROM student_alias WHERE alias_id = ?',
  ).get(studentId);
  return alias?.canonical_id ?? studentId;
}

/** Returns all ids of a child: first the surviving record's, then those of the records that were merged into it. */
export function aliasSetFor(db: Db, studentId: string): string[] {
  const canonical = resolveCanonical(db, studentId);
  const merged = sql<{ alias_id: string }>(
    db,
    'SELECT alias_id FROM student_alias WHERE canonical_id = ? ORDER BY alias_id',
  ).all(canonical);
  return [canonical, ...merged.map((alias) => alias.alias_id)];
}

/** Like `aliasSetFor`, for a whole class with two queries. The keys are the given ids and the surviving ids. */
export function aliasSetsFor(db: Db, studentIds: string[]): Map<string, string[]> {
  const sets = new Map<string, string[]>();
  if (studentIds.length === 0) return sets;

  const canonicalOf = new Map(studentIds.map((id) => [id, id]));
  const asked = sql<{ alias_id: string; canonical_id: string }>(
    db,
    'SELECT alias_id, canonical_id FROM student_alias WHERE alias_id IN (SELECT value FROM json_each(?))',
  ).all(JSON.stringify([...canonicalOf.keys()]));
  for (const { alias_id, canonical_id } of asked) canonicalOf.set(alias_id, canonical_id);

  for (const canonical of canonicalOf.values()) sets.set(canonical, [canonical]);
  const merged = sql<{ alias_id: string; canonical_id: string }>(
    db,
    `SELECT alias_id, canonical_id FROM student_alias
     WHERE canonical_id IN (SELECT value FROM json_each(?)) ORDER BY alias_id`,
  ).all(JSON.stringify([...sets.keys()]));
  for (const { alias_id, canonical_id } of merged) sets.get(canonical_id)?.push(alias_id);

  for (const [id, canonical] of canonicalOf) sets.set(id, sets.get(canonical) ?? [canonical]);
  return sets;
}

/**
 * Reads the rows of many children with one query. Returns a function that gives the rows of one child, also those stored
 * under a merged id. The query gets all ids as a JSON list, then `args`. It has to return the student id of each row as
 * `owner`, and its order is kept.
 */
export function rowsByChild<Row>(
  db: Db,
  studentIds: string[],
  query: string,
  ...args: string[]
): (studentId: string) => Row[] {
  const sets = aliasSetsFor(db, studentIds);
  const rows = sql<Owned<Row>>(db, query).all(JSON.stringify([...sets.values()].flat()), ...args);
  return (studentId) => ownedBy(rows, ...(sets.get(studentId) ?? []));
}

export function hasDuplicateEraRecords(db: Db, studentId: string): boolean {
  return aliasSetFor(db, studentId).length > 1;
}
