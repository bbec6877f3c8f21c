import { randomUUID } from 'node:crypto';
import type { RtiDecision } from '#shared/support/kinds';
import type { Intervention } from '#shared/support/replies';
import { nowIso, todayIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { aliasSetFor, resolveCanonical } from '../roster';
import { SupportError } from './error';

/** The progress notes are evidence for a meeting. So no function changes or deletes one: a correction is a further note. */

function interventions(db: Db, where: string, value: string): Intervention[] {
  return sql<Omit<Intervention, 'notes'> & { notes: string }>(
    db,
    `SELECT id, name, target, start_date AS startDate, frequency, decision, decided_on AS decidedOn,
            (SELECT json_group_array(json_object('id', id, 'notedOn', noted_on, 'body', body)
                                     ORDER BY noted_on, created_at, rowid)
             FROM intervention_note WHERE intervention_id = intervention.id) AS notes
     FROM intervention WHERE ${where} AND voided_at IS NULL ORDER BY start_date DESC, rowid DESC`,
  )
    .all(value)
    .map((row) => ({ ...row, notes: JSON.parse(row.notes) }));
}

const readIntervention = (db: Db, id: string) => interventions(db, 'id = ?', id)[0];

export function listInterventions(db: Db, studentId: string): Intervention[] {
  const ids = JSON.stringify(aliasSetFor(db, studentId));
  return interventions(db, 'student_id IN (SELECT value FROM json_each(?))', ids);
}

interface NewIntervention {
  studentId: string;
  yearId: string;
  name: string;
  target?: string | null;
  startDate?: string;
  frequency?: string | null;
}

export function addIntervention(db: Db, input: NewIntervention): Intervention {
  const { yearId, target = null, startDate = todayIso(), frequency = null } = input;
  assertYearOpen(db, yearId);
  const name = input.name.trim();
  if (!name) throw new SupportError('An intervention needs a name.');
  const id = randomUUID();
  const studentId = resolveCanonical(db, input.studentId);
  sql(
    db,
    `INSERT INTO intervention (id, student_id, year_id, name, target, start_date, frequency, created_at, updated_at)
     VALUES (:id, :studentId, :yearId, :name, :target, :startDate, :frequency, :now, :now)`,
  ).run({ id, studentId, yearId, name, target, startDate, frequency, now: nowIso() });
  return readIntervention(db, id) as Intervention;
}

export function addProgressNote(
  db: Db,
  { interventionId, body, notedOn = todayIso() }: { interventionId: string; body: string; notedOn?: string },
): Intervention {
  if (!body.trim()) throw new SupportError('A progress note needs some text.');
  sql(
    db,
    'INSERT INTO intervention_note (id, intervention_id, noted_on, body, created_at) VALUES (?, ?, ?, ?, ?)',
  ).run(randomUUID(), interventionId, notedOn, body.trim(), nowIso());
  return readIntervention(db, interventionId) as Intervention;
}

/** A later decision replaces the earlier one. */
export function decideIntervention(
  db: Db,
  input: { interventionId: string; decision: RtiDecision; decidedOn?: string },
): Intervention | undefined {
  const { interventionId, decision, decidedOn = todayIso() } = input;
  sql(db, 'UPDATE intervention SET decision = ?, decided_on = ?, updated_at = ? WHERE id = ?').run(
    decision,
    decidedOn,
    nowIso(),
    interventionId,
  );
  return readIntervention(db, interventionId);
}
