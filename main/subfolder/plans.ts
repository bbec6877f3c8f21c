import { randomUUID } from 'node:crypto';
import type { SubPlan } from '#shared/subfolder/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';

/** Stores the plan of a class for one day. If a day has no plan, the plan of another day never replaces it. */

const COLUMNS = 'id, section_id AS sectionId, target_date AS targetDate, body';

export function getPlan(db: Db, sectionId: string, targetDate: string): SubPlan | null {
  const plan = sql<SubPlan>(
    db,
    `SELECT ${COLUMNS} FROM sub_plan WHERE section_id = :sectionId AND target_date = :targetDate`,
  ).get({ sectionId, targetDate });
  return plan ?? null;
}

/** Returns the text of the plan, or null if the plan is missing or blank. */
export function writtenPlan(db: Db, sectionId: string, targetDate: string): string | null {
  const body = getPlan(db, sectionId, targetDate)?.body ?? '';
  return body.trim() ? body : null;
}

export function savePlan(db: Db, plan: Omit<SubPlan, 'id'> & { yearId: string }): SubPlan {
  return sql<SubPlan>(
    db,
    `INSERT INTO sub_plan (id, section_id, year_id, target_date, body, created_at, updated_at)
     VALUES (:id, :sectionId, :yearId, :targetDate, :body, :now, :now)
     ON CONFLICT (section_id, target_date) DO UPDATE SET body = excluded.body, updated_at = excluded.updated_at
     RETURNING ${COLUMNS}`,
  ).get({ ...plan, id: randomUUID(), now: nowIso() }) as SubPlan;
}
