/*
 * Checks that the registry of student relationships and the real SQLite schema are compared in
 * both directions. A case changes either the schema, through SQL run on a test database, or a copy
 * of the registry, and then compares the exact list of problems, including its order. The last
 * test covers the sorted list and the policy lookup, which need no database.
 */
import { expect, it } from 'vitest';
import { testDatabase } from '../db/testing';
import { STUDENT_RELATIONSHIPS, type StudentRelationship } from './relationship-list';
import {
  assertRegistryComplete,
  collisionPolicyFor,
  RegistryIncomplete,
  reparentableRelationships,
} from './relationships';

/**
 * The SQL runs outside the try block, so a mistake in it fails the test instead of passing for a
 * registry problem. An empty string leaves the schema as it is.
 */
function problemsOf(change: string, registry: StudentRelationship[] = STUDENT_RELATIONSHIPS): string[] {
  const db = testDatabase();
  db.exec(change);
  try {
    assertRegistryComplete(db, registry);
  } catch (error) {
    // Any other error, such as a failing query, ends the test here and is not read as a list of
    // problems.
    expect(error).toBeInstanceOf(RegistryIncomplete);
    return (error as RegistryIncomplete).problems;
  }
  return [];
}

/**
 * Replaces whole fields, so a given `triggers` array stands in for all the declared triggers of
 * that table. The shared registry is left unchanged.
 */
function registryWith(table: string, change: Partial<StudentRelationship>): StudentRelationship[] {
  return STUDENT_RELATIONSHIPS.map((declaration) =>
    declaration.table === table ? { ...declaration, ...change } : declaration,
  );
}

it('stops merging when a migration forgets the registry, and names everything it forgot', () => {
  expect(
    problemsOf(`
      CREATE TABLE badge (id TEXT PRIMARY KEY, student_id TEXT REFERENCES student);
      CREATE TRIGGER trg_badge AFTER INSERT ON badge BEGIN SELECT 1; END;
      CREATE UNIQUE INDEX idx_todo_once ON todo (student_id, title);
      CREATE UNIQUE INDEX idx_adult_email ON adult (lower(email));
      CREATE UNIQUE INDEX idx_adult_name ON adult (name) WHERE voided_at IS NULL;
      DROP TRIGGER trg_money_entry_no_delete;`),
  ).toEqual([
    expect.stringMatching(
      /^table "adult" has unique index "idx_adult_email" containing an EXPRESSION column/,
    ),
    'table "badge" has a FOREIGN KEY student_id -> student(id) but is not in the registry',
    'table "todo" has unique index "idx_todo_once" (student_id, title) involving student_id, but the registry declares no collision policy for it',
    expect.stringMatching(/^table "badge" references student\(id\) and carries trigger "trg_badge"/),
    'registry declares trigger "trg_money_entry_no_delete" on "money_entry", but the database has no such trigger',
  ]);
});

it.each([
  {
    registry: registryWith('score', {
      uniqueKeys: [
        {
          indexName: 'idx_score_unique',
          columns: ['student_id', 'assignment_id'],
          policy: 'manual-review',
          rationale: '',
        },
      ],
    }),
    problem:
      'registry policy for "score"."idx_score_unique" claims columns (student_id, assignment_id) but the database has (assignment_id, student_id)',
  },
  {
    registry: registryWith('attachment_link', {
      triggers: [
        {
          name: 'trg_generated_single_student',
          disposition: 'constrains-merge',
          handledBy: 'homeroom-no-overlap',
          rationale: '',
        },
      ],
    }),
    problem:
      'trigger "trg_generated_single_student" on "attachment_link" claims to be handled by "homeroom-no-overlap", which is neither an overlapKeys constraint on that table nor a known external guard',
  },
  {
    registry: [
      ...STUDENT_RELATIONSHIPS,
      { table: 'subject', column: 'tutor_id', reparent: true, uniqueKeys: [] },
    ],
    problem:
      'registry declares "subject"."tutor_id" -> student(id), but the database has no such FOREIGN KEY',
  },
])('finds a declaration that does not hold: $problem', ({ registry, problem }) => {
  // Expecting exactly one problem also shows that the rest of the registry agrees with the
  // unchanged schema.
  expect(problemsOf('', registry as StudentRelationship[])).toEqual([problem]);
});

it('moves tables in the order of their names, and finds a policy on any declaration of a table', () => {
  const order = reparentableRelationships().map(({ table, column }) => `${table}.${column}`);
  expect(order).toHaveLength(48);
  // Only table names are sorted. `behavior_mention.student_id` stands before `owner_student_id`
  // because equal names keep their registry order.
  expect(order.slice(0, 8)).toEqual([
    'accommodation.student_id',
    'adult.student_id',
    'attachment_link.student_id',
    'attendance_day.student_id',
    'behavior_entry_student.student_id',
    'behavior_involvement_text.student_id',
    'behavior_mention.student_id',
    'behavior_mention.owner_student_id',
  ]);
  expect(collisionPolicyFor('student_alias', 'sqlite_autoindex_student_alias_1')?.policy).toBe('keep-both');
});
