import { randomUUID } from 'node:crypto';
import type { HealthFlagType } from '#shared/roster/kinds';
import type { HealthBanner, HealthFlag, HealthSeverity } from '#shared/roster/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { resolveCanonical, rowsByChild } from './aliases';
import { RosterError } from './error';

const FLAG_COLUMNS = 'health_flag.id, student_id, flag_type, description, action, severity';
export const WORST_FIRST = `CASE severity WHEN 'critical' THEN 0 WHEN 'caution' THEN 1 ELSE 2 END`;

interface NewHealthFlag {
  flag_type: HealthFlagType;
  description: string;
  action?: string;
  severity: HealthSeverity;
}

export function addHealthFlag(db: Db, studentId: string, flag: NewHealthFlag): HealthFlag {
  const description = flag.description.trim();
  if (!description) throw new RosterError('A health flag needs a description.');
  return sql<HealthFlag>(
    db,
    `INSERT INTO health_flag (id, student_id, flag_type, description, action, severity, created_at, updated_at)
     VALUES (:id, :studentId, :flag_type, :description, :action, :severity, :now, :now)
     RETURNING ${FLAG_COLUMNS}`,
  ).get({
    ...flag,
    id: randomUUID(),
    studentId: resolveCanonical(db, studentId),
    description,
    action: flag.action?.trim() || null,
    now: nowIso(),
  }) as HealthFlag;
}

export const healthFlagsOf = (db: Db, studentIds: string[]) =>
  rowsByChild<HealthFlag>(
    db,
    studentIds,
    `SELECT student_id AS owner, ${FLAG_COLUMNS} FROM health_flag
     WHERE student_id IN (SELECT value FROM json_each(?)) AND voided_at IS NULL
     ORDER BY ${WORST_FIRST}, description`,
  );

export function listHealthFlags(db: Db, studentId: string): HealthFlag[] {
  return healthFlagsOf(db, [studentId])(studentId);
}

export function healthBanner(db: Db, studentId: string): HealthBanner {
  const flags = listHealthFlags(db, studentId).filter((flag) => flag.severity === 'critical');
  const lines = flags.map(({ description, action }) => (action ? `${description} — ${action}` : description));
  return { show: flags.length > 0, flags, lines };
}

/** Returns the flags of the children in a class who need help to leave the building. */
export function evacuationAssistanceFlags(db: Db, sectionId: string): HealthFlag[] {
  return sql<HealthFlag>(
    db,
    `SELECT ${FLAG_COLUMNS}
     FROM enrollment JOIN health_flag USING (student_id)
     WHERE section_id = ? AND flag_type = 'evacuation-assistance'
       AND enrollment.voided_at IS NULL AND leave_date IS NULL AND health_flag.voided_at IS NULL`,
  ).all(sectionId);
}
