import { type Owned, ownedBy } from '../db/rows';
import { type Db, sql } from '../db/sql';

/*
 * Two records of one child are merged into one. The merged-away id stays valid for ever: new rows are written
 * under the surviving id (resolveCanonical) and a child's rows are read under all of its ids (aliasSetFor).
 */

export const APPROXIMATE_TALLY_LABEL = 'approximate — duplicate-era records may overlap';
export const DUPLICATE_ERA_ANNOTATION = 'duplicate-era record';

/** The surviving student's id; an id that was never merged is its own. */
export function resolveCanonical(db: Db, studentId: string): string {
  const alias = sql<{ canonical_id: string }>(
    db,
    'SELECT canonical_id FROM student_alias WHERE alias_id = ?',
  ).get(studentId);
  return alias?.canonical_id ?? studentId;
}

/** Every id whose rows belong to this child: the surviving one first, then those merged into it. */
export function aliasSetFor(db: Db, studentId: string): string[] {
  const canonical = resolveCanonical(db, studentId);
  const merged = sql<{ alias_id: string }>(
    db,
    'SELECT alias_id FROM student_alias WHERE canonical_id = ? ORDER BY alias_id',
  ).all(canonical);
  return [canonical, ...merged.map((alias) => alias.alias_id)];
}

/** The alias sets of a whole class in two statements, under each asked id and under its surviving id. */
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
 * The rows of many children from one query, each child's under all of its ids. The query takes the ids as one JSON list,
 * then `args`, and names the id of each row `owner`. The answer is asked by child, and keeps the query's order.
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
