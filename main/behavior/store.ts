import { randomUUID } from 'node:crypto';
import type { BehaviorEntry, PlainNameReport } from '#shared/behavior/replies';
import { textsOf } from '#shared/behavior/texts';
import type { Payload } from '#shared/ipc/contract';
import { nowIso } from '#shared/time';
import { voidRow } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { getEntry, peerRoster, requireEntry } from './entries';
import { BehaviorError, UnconvertedNames } from './error';
import { addVersion, type Place, reportNames } from './texts';

/** Creates behavior entries. An entry can be corrected and voided, but never deleted. */

export type BehaviorEntryDraft = Payload<'behavior:create'>['entry'];

/** Returns the names of other children that are typed in the draft. */
export const scanEntry = (
  db: Db,
  draft: BehaviorEntryDraft,
  roster = peerRoster(db, draft.yearId),
): PlainNameReport[] => textsOf(draft).flatMap((text) => reportNames(text, roster));

export function createEntry(db: Db, draft: BehaviorEntryDraft): BehaviorEntry {
  const { yearId, kind, categoryId, severity, location, sectionId, narrative, actionTaken } = draft;
  assertYearOpen(db, yearId);
  if (draft.students.length === 0) throw new BehaviorError('A behavior entry needs at least one student.');
  if (kind === 'positive' && severity) throw new BehaviorError('A positive entry has no severity.');
  const reports = scanEntry(db, draft);
  if (reports.length > 0 && !draft.acceptUnresolved) throw new UnconvertedNames(reports);

  const entryId = randomUUID();
  const now = nowIso();
  /**
   * `asked` is the child's id in the draft and in `reports`. The id in `place` is another one if the child's record was
   * merged since.
   */
  const write = (place: Place, body: string | undefined, asked?: string) => {
    const isNamed = reports.some(
      ({ field, ownerStudentId }) => field === place.field && ownerStudentId === asked,
    );
    if (body) addVersion(db, place, body, isNamed, now);
  };
  return inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO behavior_entry
         (id, year_id, category_id, kind, severity, location, section_id, occurred_at, recorded_at, unresolved,
          created_at, updated_at)
       VALUES (:entryId, :yearId, :categoryId, :kind, :severity, :location, :sectionId, :occurredAt, :now,
               :unresolved, :now, :now)`,
    ).run({
      entryId,
      yearId,
      kind,
      categoryId: categoryId || null,
      severity: severity || null,
      location: location || null,
      sectionId: sectionId || null,
      occurredAt: draft.occurredAt || now,
      unresolved: Number(reports.length > 0),
      now,
    });
    write({ entryId, field: 'narrative' }, narrative);
    write({ entryId, field: 'action' }, actionTaken);
    for (const { studentId: asked, involvementNote, parentContacted, followUpDate } of draft.students) {
      const studentId = resolveCanonical(db, asked);
      sql(
        db,
        `INSERT INTO behavior_entry_student
           (id, entry_id, student_id, parent_contacted, follow_up_date, created_at, updated_at)
         VALUES (:id, :entryId, :studentId, :contacted, :followUpDate, :now, :now)`,
      ).run({
        id: randomUUID(),
        entryId,
        studentId,
        contacted: Number(parentContacted ?? false),
        followUpDate: followUpDate || null,
        now,
      });
      write({ entryId, field: 'involvement', ownerStudentId: studentId }, involvementNote, asked);
    }
    return requireEntry(db, entryId);
  });
}

/** Marks the entry as voided, and keeps it. If it was voided before, the first reason stays. */
export function voidEntry(db: Db, entryId: string, reason: string): BehaviorEntry | undefined {
  if (!reason.trim()) throw new BehaviorError('Voiding an entry needs a reason.');
  voidRow(db, 'behavior_entry', entryId, reason);
  return getEntry(db, entryId);
}
