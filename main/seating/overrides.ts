import { randomUUID } from 'node:crypto';
import type { OverrideKind } from '#shared/seating/kinds';
import type { OverrideEntry } from '#shared/seating/replies';
import { byText } from '#shared/text/order';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { namesInClass, resolveCanonical } from '../roster';
import { requireChart } from './charts';
import { SeatingStoreError } from './error';
import { ruleKey } from './rules';

/**
 * Stores the broken rules that the teacher has accepted on one chart. They stay accepted until she takes that back, even if
 * children change seats.
 */

type OverrideRow = Omit<OverrideEntry, 'nameA' | 'nameB'>;

const stored = (db: Db, chartId: string): OverrideRow[] =>
  sql<OverrideRow>(
    db,
    `SELECT id, kind, student_a AS studentA, student_b AS studentB, note FROM seating_override
     WHERE chart_id = ? ORDER BY rowid`,
  ).all(chartId);

/** Returns the `ruleKey` of each accepted rule. */
export const keptRules = (db: Db, chartId: string): Set<string> =>
  new Set(stored(db, chartId).map(({ kind, studentA, studentB }) => ruleKey(kind, studentA, studentB)));

export function listOverrides(db: Db, chartId: string): OverrideEntry[] {
  const overrides = stored(db, chartId);
  const nameOf = namesInClass(
    db,
    requireChart(db, chartId).sectionId,
    overrides.flatMap(({ studentA, studentB }) => [studentA, studentB ?? '']),
  );
  return overrides
    .map((each) => ({
      ...each,
      nameA: nameOf(each.studentA),
      nameB: each.studentB && nameOf(each.studentB),
    }))
    .sort((a, b) => byText(a.nameA, b.nameA) || byText(a.nameB ?? '', b.nameB ?? ''));
}

interface Acknowledged {
  chartId: string;
  kind: OverrideKind;
  studentA: string;
  studentB?: string | null;
  note?: string | null;
}

/** If the rule is accepted already, its note is replaced. */
export function acknowledgeOverride(db: Db, { chartId, kind, note = null, ...given }: Acknowledged): void {
  const ids = [given.studentA, given.studentB].filter((id) => id != null && id !== '') as string[];
  const [a, b = null] = ids.map((id) => resolveCanonical(db, id)).sort();
  if (a === b) throw new SeatingStoreError('An override needs two different students.');
  const kept = { chartId, kind, a, b, note, id: randomUUID(), now: nowIso() };
  // After two records of a child were merged, the stored ids may be in the other order.
  const { changes } = sql(
    db,
    `UPDATE seating_override SET acknowledged_at = :now, note = :note, updated_at = :now
     WHERE chart_id = :chartId AND kind = :kind
       AND student_a IN (:a, :b) AND coalesce(student_b, '') IN (:a, coalesce(:b, ''))`,
  ).run(kept);
  if (changes > 0) return;
  sql(
    db,
    `INSERT INTO seating_override
       (id, chart_id, kind, student_a, student_b, acknowledged_at, note, created_at, updated_at)
     VALUES (:id, :chartId, :kind, :a, :b, :now, :note, :now, :now)`,
  ).run(kept);
}

export function clearOverride(db: Db, overrideId: string): void {
  const { changes } = sql(db, 'DELETE FROM seating_override WHERE id = ?').run(overrideId);
  if (changes === 0) throw new SeatingStoreError('That override has already been cleared.');
}
