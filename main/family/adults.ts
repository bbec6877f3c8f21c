import { randomUUID } from 'node:crypto';
import type { AdultRecord } from '#shared/family/replies';
import { nowIso } from '#shared/time';
import { withChanges } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { resolveCanonical, rowsByChild } from '../roster';
import { FamilyError } from './error';

/**
 * Stores the adults of each child. If the same person was entered twice, a permission to collect the child applies only to
 * the entry that has it. A ban applies to every entry that could be the same person, judged by name and relationship.
 */

type Row = Omit<AdultRecord, 'livesWith' | 'phones'> & { livesWith: 0 | 1; phones: string };

const COLUMNS = `id, student_id AS studentId, kind, name, relationship, email,
  preferred_language AS preferredLanguage, priority, lives_with AS livesWith, note,
  (SELECT json_group_array(json_object('id', id, 'label', label, 'number', number) ORDER BY sort, rowid)
   FROM adult_phone WHERE adult_id = adult.id AND voided_at IS NULL) AS phones`;

const fromRow = (row: Row): AdultRecord => ({
  ...row,
  livesWith: row.livesWith === 1,
  phones: JSON.parse(row.phones),
});

/** Returns the adults of each of these children. Sorted by `priority`, the order in which they are called. */
export function adultsOf(db: Db, studentIds: string[]): (studentId: string) => AdultRecord[] {
  const rows = rowsByChild<Row>(
    db,
    studentIds,
    `SELECT student_id AS owner, ${COLUMNS} FROM adult
     WHERE student_id IN (SELECT value FROM json_each(?)) AND voided_at IS NULL
     ORDER BY priority, name, rowid`,
  );
  return (studentId) => rows(studentId).map(fromRow);
}

export function listAdults(db: Db, studentId: string): AdultRecord[] {
  return adultsOf(db, [studentId])(studentId);
}

/** Returns undefined if the adult was removed. */
export function readAdult(db: Db, adultId: string): AdultRecord | undefined {
  const row = sql<Row>(db, `SELECT ${COLUMNS} FROM adult WHERE id = ? AND voided_at IS NULL`).get(adultId);
  return row && fromRow(row);
}

export function requireAdult(db: Db, adultId: string): AdultRecord {
  const adult = readAdult(db, adultId);
  if (!adult) throw new FamilyError('That adult no longer exists.');
  return adult;
}

type Details = Omit<AdultRecord, 'id' | 'studentId' | 'phones'>;

const NO_DETAILS: Omit<Details, 'kind' | 'name'> = {
  relationship: null,
  email: null,
  preferredLanguage: null,
  priority: 1,
  livesWith: false,
  note: null,
};

export function createAdult(
  db: Db,
  input: Pick<AdultRecord, 'studentId' | 'kind' | 'name'> & Partial<Details>,
): AdultRecord {
  const { studentId, kind, name, ...details } = input;
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO adult (id, student_id, kind, name, relationship, email, preferred_language, priority, lives_with,
                        note, created_at, updated_at)
     VALUES (:id, :studentId, :kind, :name, :relationship, :email, :preferredLanguage, :priority, :livesWith,
             :note, :now, :now)`,
  ).run({
    ...columns({ kind, name, ...withChanges(NO_DETAILS, details) }),
    id,
    studentId: resolveCanonical(db, studentId),
    now: nowIso(),
  });
  return requireAdult(db, id);
}

export function updateAdult(db: Db, adultId: string, changes: Partial<Details>): AdultRecord {
  sql(
    db,
    `UPDATE adult
     SET kind = :kind, name = :name, relationship = :relationship, email = :email,
         preferred_language = :preferredLanguage, priority = :priority, lives_with = :livesWith, note = :note,
         updated_at = :now
     WHERE id = :adultId`,
  ).run({ ...columns(withChanges<Details>(requireAdult(db, adultId), changes)), adultId, now: nowIso() });
  return requireAdult(db, adultId);
}

/** Returns the details as SQL parameters. `livesWith` becomes a number, because the database driver takes no booleans. */
function columns({ kind, relationship, email, preferredLanguage, priority, note, ...details }: Details) {
  const name = details.name.trim();
  if (!name) throw new FamilyError('An adult needs a name.');
  const livesWith = Number(details.livesWith);
  return { kind, name, relationship, email, preferredLanguage, priority, livesWith, note };
}
