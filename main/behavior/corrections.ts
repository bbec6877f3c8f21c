import { randomUUID } from 'node:crypto';
import type {
  BehaviorEntry,
  BehaviorFields,
  FieldRevision,
  TextField,
  TextVersion,
} from '#shared/behavior/replies';
import type { Payload } from '#shared/ipc/contract';
import { nowIso } from '#shared/time';
import { withChanges } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { aliasSetFor, resolveCanonical } from '../roster';
import { peerRoster, requireEntry } from './entries';
import { UnconvertedNames } from './error';
import { addVersion, holdsPlainNames, type Place, reportNames } from './texts';

/** Corrects entries, even voided ones and those of a closed year. The earlier text or value is always kept. */

interface EditOptions {
  /** Saves the text although another child's name is typed in it. The texts of the entry are then not printed. */
  acceptUnresolved?: boolean | undefined;
}

export function editText(
  db: Db,
  entryId: string,
  field: TextField,
  body: string,
  options: EditOptions = {},
): BehaviorEntry {
  const entry = requireEntry(db, entryId);
  const involved = entry.students.map(({ studentId }) => studentId);
  return rewrite(db, entry, { entryId, field }, body, involved, options);
}

export function editInvolvementNote(
  db: Db,
  entryId: string,
  studentId: string,
  body: string,
  options: EditOptions = {},
): BehaviorEntry {
  const entry = requireEntry(db, entryId);
  const ownerStudentId = resolveCanonical(db, studentId);
  const place = { entryId, field: 'involvement', ownerStudentId } as const;
  return rewrite(db, entry, place, body, [ownerStudentId], options);
}

function rewrite(
  db: Db,
  entry: BehaviorEntry,
  place: Place,
  body: string,
  mayBeNamed: string[],
  { acceptUnresolved = false }: EditOptions,
): BehaviorEntry {
  const { entryId, field, ownerStudentId } = place;
  const reports = reportNames(
    { field, body, mayBeNamed, ...(ownerStudentId && { ownerStudentId }) },
    peerRoster(db, entry.year_id),
  );
  const isNamed = reports.length > 0;
  if (isNamed && !acceptUnresolved) throw new UnconvertedNames(reports);
  return inTransaction(db, () => {
    addVersion(db, place, body, isNamed);
    const unresolved = holdsPlainNames(db, entryId);
    if (isNamed || unresolved !== entry.unresolved)
      sql(db, 'UPDATE behavior_entry SET unresolved = ?, updated_at = ? WHERE id = ?').run(
        Number(unresolved),
        nowIso(),
        entryId,
      );
    return requireEntry(db, entryId);
  });
}

/** The newest version comes first. */
export function textHistory(db: Db, entryId: string, field: TextField): TextVersion[] {
  return sql<TextVersion>(
    db,
    `SELECT body, version, created_at FROM behavior_text
     WHERE entry_id = ? AND field = ? ORDER BY version DESC`,
  ).all(entryId, field);
}

/** The newest version comes first. */
export function involvementHistory(db: Db, entryId: string, studentId: string): TextVersion[] {
  return sql<TextVersion>(
    db,
    `SELECT body, version, created_at FROM behavior_involvement_text
     WHERE entry_id = ? AND student_id IN (SELECT value FROM json_each(?)) ORDER BY version DESC`,
  ).all(entryId, JSON.stringify(aliasSetFor(db, studentId)));
}

type FieldChanges = Omit<Payload<'behavior:edit-fields'>, 'entryId'>;

const correctable = (entry: BehaviorFields): BehaviorFields => ({
  occurred_at: entry.occurred_at,
  category_id: entry.category_id,
  severity: entry.severity,
  location: entry.location,
  section_id: entry.section_id,
});

/** Also stores the values before and after the change. `recorded_at` can never be changed. */
export function editFields(db: Db, entryId: string, changes: FieldChanges): BehaviorEntry {
  const { occurredAt, categoryId, severity, location, sectionId, note } = changes;
  const entry = requireEntry(db, entryId);
  const changed = {
    occurred_at: occurredAt,
    category_id: categoryId,
    severity,
    location,
    section_id: sectionId,
  };
  if (Object.values(changed).every((value) => value === undefined)) return entry;

  const before = correctable(entry);
  const after = withChanges(before, changed);
  const now = nowIso();
  return inTransaction(db, () => {
    sql(
      db,
      `UPDATE behavior_entry
       SET occurred_at = :occurred_at, category_id = :category_id, severity = :severity, location = :location,
           section_id = :section_id, updated_at = :now
       WHERE id = :entryId`,
    ).run({ ...after, entryId, now });
    sql(
      db,
      `INSERT INTO behavior_revision (id, entry_id, before_json, after_json, changed_at, note)
       VALUES (?, ?, ?, ?, ?, ?)`,
    ).run(randomUUID(), entryId, JSON.stringify(before), JSON.stringify(after), now, note || null);
    return requireEntry(db, entryId);
  });
}

/** The newest revision comes first. */
export function fieldRevisions(db: Db, entryId: string): FieldRevision[] {
  return sql<{ before_json: string; after_json: string; changed_at: string; note: string | null }>(
    db,
    `SELECT before_json, after_json, changed_at, note FROM behavior_revision
     WHERE entry_id = ? ORDER BY changed_at DESC, rowid DESC`,
  )
    .all(entryId)
    .map(({ before_json, after_json, ...revision }) => ({
      before: JSON.parse(before_json),
      after: JSON.parse(after_json),
      ...revision,
    }));
}

type FlagChanges = Omit<Payload<'behavior:set-flags'>, 'entryId' | 'studentId'>;

/** Changes the flags of one child in the entry. Does nothing if the child is not in it. */
export function setStudentFlags(
  db: Db,
  entryId: string,
  studentId: string,
  { parentContacted, followUpDate }: FlagChanges,
): void {
  if (parentContacted === undefined && followUpDate === undefined) return;
  sql(
    db,
    `UPDATE behavior_entry_student
     SET parent_contacted = coalesce(:contacted, parent_contacted),
         follow_up_date = iif(:setsDate, :followUpDate, follow_up_date), updated_at = :now
     WHERE entry_id = :entryId AND student_id = :studentId`,
  ).run({
    entryId,
    studentId: resolveCanonical(db, studentId),
    contacted: parentContacted === undefined ? null : Number(parentContacted),
    setsDate: Number(followUpDate !== undefined),
    followUpDate: followUpDate || null,
    now: nowIso(),
  });
}
