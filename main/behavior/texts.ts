import { randomUUID } from 'node:crypto';
import { extractMentions, type PeerRosterEntry, scanForPlainNames } from '#shared/behavior/peer-refs';
import type { PlainNameReport, TextField } from '#shared/behavior/replies';
import type { textsOf } from '#shared/behavior/texts';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';

/** Saves the texts of entries. A changed text becomes a new version, and the earlier ones are kept. */

/** Identifies one text: a text of the entry itself, or the note about one child's part in it. */
export type Place =
  | { entryId: string; field: TextField; ownerStudentId?: undefined }
  | { entryId: string; field: 'involvement'; ownerStudentId: string };

/** Returns the names of other children that are typed in a text, or an empty list if there are none. */
export function reportNames(
  { body, mayBeNamed, ...place }: ReturnType<typeof textsOf>[number],
  roster: readonly PeerRosterEntry[],
): PlainNameReport[] {
  const hits = scanForPlainNames(body, roster, { excludeStudentIds: mayBeNamed });
  if (hits.length === 0) return [];
  return [{ ...place, hits: hits.map(({ matched, candidates }) => ({ matched, candidates })) }];
}

/** `named` marks a text that was saved although another child's name is typed in it. */
export function addVersion(db: Db, place: Place, body: string, named: boolean, now = nowIso()): void {
  const { entryId, field, ownerStudentId = null } = place;
  const version = { id: randomUUID(), entryId, body, unresolved: Number(named), now };
  inTransaction(db, () => {
    if (ownerStudentId === null)
      sql(
        db,
        `INSERT INTO behavior_text (id, entry_id, field, body, version, unresolved, created_at)
         SELECT :id, :entryId, :field, :body, coalesce(max(version), 0) + 1, :unresolved, :now
         FROM behavior_text WHERE entry_id = :entryId AND field = :field`,
      ).run({ ...version, field });
    else
      sql(
        db,
        `INSERT INTO behavior_involvement_text (id, entry_id, student_id, body, version, unresolved, created_at)
         SELECT :id, :entryId, :ownerStudentId, :body, coalesce(max(version), 0) + 1, :unresolved, :now
         FROM behavior_involvement_text WHERE entry_id = :entryId AND student_id = :ownerStudentId`,
      ).run({ ...version, ownerStudentId });

    sql(db, 'DELETE FROM behavior_mention WHERE entry_id = ? AND field = ? AND owner_student_id IS ?').run(
      entryId,
      field,
      ownerStudentId,
    );
    for (const { studentId, raw } of extractMentions(body))
      sql(
        db,
        `INSERT INTO behavior_mention (id, entry_id, field, owner_student_id, student_id, token, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
      ).run(randomUUID(), entryId, field, ownerStudentId, studentId, raw, now);
  });
}

/** Whether another child's name is typed in the newest version of any text. Then none of the entry's texts is printed. */
export function holdsPlainNames(db: Db, entryId: string): boolean {
  return (
    sql(
      db,
      `SELECT 1 FROM behavior_text AS text
       WHERE entry_id = :entryId AND unresolved = 1
         AND version = (SELECT max(version) FROM behavior_text
                        WHERE entry_id = :entryId AND field = text.field)
       UNION ALL
       SELECT 1 FROM behavior_involvement_text AS note
       WHERE entry_id = :entryId AND unresolved = 1
         AND student_id IN (SELECT student_id FROM behavior_entry_student WHERE entry_id = :entryId)
         AND version = (SELECT max(version) FROM behavior_involvement_text
                        WHERE entry_id = :entryId AND student_id = note.student_id)`,
    ).get({ entryId }) !== undefined
  );
}
