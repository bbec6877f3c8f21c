import { nowIso } from '#shared/time';
import { type Db, sql } from './sql';

/** A row from a query for many owners, such as students. `owner` is the id of the one that the row belongs to. */
export type Owned<Row> = Row & { owner: string };

export function ownedBy<Row>(rows: readonly Owned<Row>[], ...ids: (string | null | undefined)[]): Row[] {
  return rows.filter(({ owner }) => ids.includes(owner)).map(({ owner: _, ...row }) => row as Row);
}

/** Returns the record with the changes. An absent field stays as it is, and null clears it. */
export function withChanges<Row extends object>(stored: Row, changes: NoInfer<Partial<Row>>): Row {
  const named = Object.entries(changes).filter(([, value]) => value !== undefined);
  return { ...stored, ...Object.fromEntries(named) };
}

/** The tables whose rows are removed with a reason, but stay in the database. */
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

/**
 * Removes a row from all lists, but keeps it in the database. If the row was removed before, the first time and reason stay.
 */
export function voidRow(db: Db, table: Removable, id: string, reason: string): void {
  sql(
    db,
    `UPDATE ${table} SET voided_at = :now, void_reason = :reason, updated_at = :now
     WHERE id = :id AND voided_at IS NULL`,
  ).run({ id, reason: reason.trim(), now: nowIso() });
}
