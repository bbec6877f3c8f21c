import { nowIso } from '#shared/time';
import { type Db, sql } from './sql';

/** A row that was read together with those of many others, and names whose it is. */
export type Owned<Row> = Row & { owner: string };

export function ownedBy<Row>(rows: readonly Owned<Row>[], ...ids: (string | null | undefined)[]): Row[] {
  return rows.filter(({ owner }) => ids.includes(owner)).map(({ owner: _, ...row }) => row as Row);
}

/** A record after a correction: what is absent stays, null clears, a value replaces. */
export function withChanges<Row extends object>(stored: Row, changes: NoInfer<Partial<Row>>): Row {
  const named = Object.entries(changes).filter(([, value]) => value !== undefined);
  return { ...stored, ...Object.fromEntries(named) };
}

/** The tables whose rows are taken off with a reason, and stay. */
type Removable =
  | 'accommodation'
  | 'adult'
  | 'adult_phone'
  | 'assignment'
  | 'attachment'
  | 'behavior_entry'
  | 'contact_entry'
  | 'dismissal_override'
  | 'family_note'
  | 'form'
  | 'health_flag'
  | 'interruption'
  | 'intervention'
  | 'medical_contact'
  | 'money_collection'
  | 'money_entry'
  | 'pd_entry'
  | 'schedule_event'
  | 'service'
  | 'service_group'
  | 'student_note'
  | 'support_designation'
  | 'todo';

/** Takes a row out of every list and keeps it on file. One that is out already keeps its first time and reason. */
export function voidRow(db: Db, table: Removable, id: string, reason: string): void {
  sql(
    db,
    `UPDATE ${table} SET voided_at = :now, void_reason = :reason, updated_at = :now
     WHERE id = :id AND voided_at IS NULL`,
  ).run({ id, reason: reason.trim(), now: nowIso() });
}
