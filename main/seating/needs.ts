import { randomUUID } from 'node:crypto';
import type { NeedKind } from '#shared/seating/kinds';
import type { NeedRule, SeatNeedEntry } from '#shared/seating/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { namesInClass, resolveCanonical } from '../roster';

/**
 * Stores what single children need of their seat. Rules about two children also apply to the groups of the class, and are
 * stored there.
 */

const stored = (db: Db, sectionId: string) =>
  sql<Omit<SeatNeedEntry, 'studentName'>>(
    db,
    `SELECT id, student_id AS studentId, kind, note FROM seat_need
     WHERE section_id = ? ORDER BY kind, created_at, rowid`,
  ).all(sectionId);

export function listNeeds(db: Db, sectionId: string): SeatNeedEntry[] {
  const needs = stored(db, sectionId);
  const nameOf = namesInClass(
    db,
    sectionId,
    needs.map(({ studentId }) => studentId),
  );
  return needs.map((need) => ({ ...need, studentName: nameOf(need.studentId) }));
}

interface NewNeed {
  studentId: string;
  sectionId: string;
  kind: NeedKind;
  note?: string | null;
}

/** If the child has this need already, its note is replaced. */
export function setNeed(db: Db, { studentId, sectionId, kind, note = null }: NewNeed): void {
  assertClassYearOpen(db, sectionId);
  sql(
    db,
    `INSERT INTO seat_need (id, student_id, section_id, kind, note, created_at, updated_at)
     VALUES (:id, :studentId, :sectionId, :kind, :note, :now, :now)
     ON CONFLICT (student_id, section_id, kind) DO UPDATE SET note = :note, updated_at = :now`,
  ).run({
    ...{ sectionId, kind, note },
    id: randomUUID(),
    studentId: resolveCanonical(db, studentId),
    now: nowIso(),
  });
}

export function removeNeed(db: Db, needId: string): void {
  sql(db, 'DELETE FROM seat_need WHERE id = ?').run(needId);
}

export const needRules = (db: Db, sectionId: string): NeedRule[] =>
  stored(db, sectionId).map(({ studentId, kind }) => ({ studentId, kind }));
