import { randomUUID } from 'node:crypto';
import type { ConstraintKind } from '#shared/groups/kinds';
import type { ConstraintRow, PairConstraint } from '#shared/groups/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { goesByNames, resolveCanonical } from '../roster';
import { GroupsError } from './error';

/** Rules about pairs of children who are kept apart or together. The groups and the seating of a class share them. */

export function listConstraints(db: Db, sectionId: string): ConstraintRow[] {
  const rules = sql<Omit<ConstraintRow, 'nameA' | 'nameB'>>(
    db,
    `SELECT id, section_id AS sectionId, student_a AS studentA, student_b AS studentB, kind, note
     FROM section_constraint WHERE section_id = ? ORDER BY kind, created_at, rowid`,
  ).all(sectionId);
  const nameOf = goesByNames(
    db,
    rules.flatMap(({ studentA, studentB }) => [studentA, studentB]),
  );
  return rules.map((rule) => ({ ...rule, nameA: nameOf(rule.studentA), nameB: nameOf(rule.studentB) }));
}

/** Returns the same rules in the form that the group maker and the seating use. */
export function constraintsFor(db: Db, sectionId: string): PairConstraint[] {
  return listConstraints(db, sectionId).map(({ studentA: a, studentB: b, kind }) => ({ a, b, kind }));
}

interface NewConstraint {
  sectionId: string;
  studentA: string;
  studentB: string;
  kind: ConstraintKind;
  note?: string | null;
}

/** If the rule exists already, only its note is replaced. */
export function addConstraint(db: Db, { note = null, ...rule }: NewConstraint): ConstraintRow {
  assertClassYearOpen(db, rule.sectionId);
  const [a = '', b = ''] = [rule.studentA, rule.studentB].map((id) => resolveCanonical(db, id)).sort();
  if (a === b) throw new GroupsError('A constraint needs two different students.');

  const row = { id: randomUUID(), sectionId: rule.sectionId, a, b, kind: rule.kind, note, now: nowIso() };
  // Looks for the pair in both orders: a merge of student records can have reversed it.
  const held = sql<{ id: string }>(
    db,
    `UPDATE section_constraint SET note = :note, updated_at = :now
     WHERE section_id = :sectionId AND kind = :kind AND student_a IN (:a, :b) AND student_b IN (:a, :b)
     RETURNING id`,
  ).all(row)[0];
  if (!held)
    sql(
      db,
      `INSERT INTO section_constraint (id, section_id, student_a, student_b, kind, note, created_at, updated_at)
       VALUES (:id, :sectionId, :a, :b, :kind, :note, :now, :now)`,
    ).run(row);
  const id = held?.id ?? row.id;
  return listConstraints(db, rule.sectionId).find((stored) => stored.id === id) as ConstraintRow;
}

export function removeConstraint(db: Db, constraintId: string): void {
  sql(db, 'DELETE FROM section_constraint WHERE id = ?').run(constraintId);
}
