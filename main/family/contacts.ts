import { randomUUID } from 'node:crypto';
import { draftMark, isDraft, isIndividualized } from '#shared/family/contacts';
import type { ContactMethod, ContactTone, ContactTopic } from '#shared/family/kinds';
import type { RecentContact } from '#shared/family/print';
import type { ContactEntry } from '#shared/family/replies';
import { nowIso } from '#shared/time';
import { voidRow, withChanges } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { aliasSetFor, resolveCanonical } from '../roster';
import { FamilyError } from './error';

/*
 * A conversation is stored as one call, with a separate entry for each child it was about. The call holds only what concerns
 * all of them. So the entry of one child never contains what was said about another.
 */

/** The part of a contact that is about one child only. */
interface OwnPart {
  summary?: string | null;
  outcome?: string | null;
  followUpDate?: string | null;
  topics?: ContactTopic[];
  /** The ids of the adults who were actually spoken to. */
  recipientIds?: string[];
}

interface NewContact {
  yearId: string;
  studentIds: string[];
  method: ContactMethod;
  direction: 'out' | 'in';
  tone: ContactTone;
  /** If absent, now. */
  occurredAt?: string;
  commonNote?: string | null;
  /** The keys are student ids. */
  perStudent?: Partial<Record<string, OwnPart>>;
}

type Row = Omit<ContactEntry, 'topics' | 'recipients' | 'edits'> & {
  topics: string;
  recipients: string;
  edits: string;
};

function entries(db: Db, where: string, ...args: unknown[]): ContactEntry[] {
  return sql<Row>(
    db,
    `SELECT entry.id, call_id AS callId, student_id AS studentId, occurred_at AS occurredAt, method, direction, tone,
            common_note AS commonNote, summary, outcome, follow_up_date AS followUpDate,
            (SELECT json_group_array(topic ORDER BY rowid) FROM contact_entry_topic
             WHERE entry_id = entry.id) AS topics,
            (SELECT json_group_array(json_object('adultId', adult.id, 'name', name) ORDER BY recipient.rowid)
             FROM contact_entry_recipient AS recipient JOIN adult ON adult.id = adult_id
             WHERE entry_id = entry.id) AS recipients,
            (SELECT COUNT(*) FROM contact_entry WHERE call_id = entry.call_id) AS linkedCount,
            (SELECT json_group_array(json_object('id', id, 'editedAt', edited_at, 'previousSummary', previous_summary,
                                                 'previousOutcome', previous_outcome, 'reason', reason)
                                     ORDER BY edited_at DESC, rowid DESC)
             FROM contact_entry_edit WHERE entry_id = entry.id) AS edits
     FROM contact_entry AS entry JOIN contact_call AS call ON call.id = call_id
     WHERE entry.voided_at IS NULL AND ${where}`,
  )
    .all(...args)
    .map((row) => ({
      ...row,
      topics: JSON.parse(row.topics),
      recipients: JSON.parse(row.recipients),
      edits: JSON.parse(row.edits),
    }));
}

export function readContactEntry(db: Db, entryId: string): ContactEntry | undefined {
  return entries(db, 'entry.id = ?', entryId)[0];
}

function requireEntry(db: Db, entryId: string): ContactEntry {
  const entry = readContactEntry(db, entryId);
  if (!entry) throw new FamilyError('That contact entry no longer exists.');
  return entry;
}

/** Sorted by the time of the contact, newest first. */
export function listContactEntries(db: Db, studentId: string, limit = 100): ContactEntry[] {
  return entries(
    db,
    'student_id IN (SELECT value FROM json_each(?)) ORDER BY occurred_at DESC, entry.rowid DESC LIMIT ?',
    JSON.stringify(aliasSetFor(db, studentId)),
    limit,
  );
}

/**
 * Returns the last contacts about one child in a school year, newest first. `studentIds` are the ids of that child, merged
 * ones included. Leaves out `common_note`, which must never be printed.
 */
export const recentContacts = (
  db: Db,
  studentIds: readonly string[],
  yearId: string,
  count: number,
): RecentContact[] =>
  sql<RecentContact>(
    db,
    `SELECT substr(occurred_at, 1, 10) AS date, method, direction, tone, COALESCE(summary, '') AS summary
     FROM contact_entry AS entry JOIN contact_call AS call ON call.id = call_id
     WHERE student_id IN (SELECT value FROM json_each(?)) AND year_id = ? AND voided_at IS NULL
     ORDER BY occurred_at DESC, entry.rowid DESC LIMIT ?`,
  ).all(JSON.stringify(studentIds), yearId, count);

/** Returns one entry for each child, in the order of `studentIds`. */
export function logContact(db: Db, input: NewContact): ContactEntry[] {
  const { yearId, studentIds, method, direction, tone, commonNote = null } = input;
  assertYearOpen(db, yearId);
  if (studentIds.length === 0) throw new FamilyError('A contact entry needs at least one student.');
  const now = nowIso();
  const callId = randomUUID();
  const parts = new Map(Object.entries(input.perStudent ?? {}));

  return inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO contact_call
         (id, year_id, occurred_at, method, direction, tone, common_note, created_at, updated_at)
       VALUES (:callId, :yearId, :occurredAt, :method, :direction, :tone, :commonNote, :now, :now)`,
    ).run({
      callId,
      yearId,
      occurredAt: input.occurredAt ?? now,
      method,
      direction,
      tone,
      commonNote,
      now,
    });
    const ids = studentIds.map((asked) => {
      const id = randomUUID();
      const studentId = resolveCanonical(db, asked);
      const part = parts.get(asked) ?? parts.get(studentId) ?? {};
      const { summary = null, outcome = null, followUpDate = null } = part;
      sql(
        db,
        `INSERT INTO contact_entry
           (id, call_id, student_id, summary, outcome, follow_up_date, created_at, updated_at)
         VALUES (:id, :callId, :studentId, :summary, :outcome, :followUpDate, :now, :now)`,
      ).run({ id, callId, studentId, summary, outcome, followUpDate, now });
      setTopics(db, id, part.topics);
      setRecipients(db, id, part.recipientIds);
      return id;
    });
    return ids.map((id) => requireEntry(db, id));
  });
}

function setTopics(db: Db, entryId: string, topics: ContactTopic[] | undefined): void {
  if (!topics) return;
  sql(db, 'DELETE FROM contact_entry_topic WHERE entry_id = ?').run(entryId);
  const add = sql(db, 'INSERT INTO contact_entry_topic (id, entry_id, topic) VALUES (?, ?, ?)');
  for (const topic of topics) add.run(randomUUID(), entryId, topic);
}

function setRecipients(db: Db, entryId: string, adultIds: string[] | undefined): void {
  if (!adultIds) return;
  sql(db, 'DELETE FROM contact_entry_recipient WHERE entry_id = ?').run(entryId);
  const add = sql(db, 'INSERT INTO contact_entry_recipient (id, entry_id, adult_id) VALUES (?, ?, ?)');
  for (const adultId of adultIds) add.run(randomUUID(), entryId, adultId);
}

/**
 * Adds to a logged entry what was said about this child. Without a summary, the entry does not count as contact with the
 * family.
 */
export function individualizeEntry(db: Db, entryId: string, changes: OwnPart): ContactEntry {
  const { topics, recipientIds, ...texts } = changes;
  const { summary, outcome, followUpDate } = withChanges(requireEntry(db, entryId), texts);
  return inTransaction(db, () => {
    sql(
      db,
      `UPDATE contact_entry
       SET summary = :summary, outcome = :outcome, follow_up_date = :followUpDate, updated_at = :now
       WHERE id = :entryId`,
    ).run({ entryId, summary, outcome, followUpDate, now: nowIso() });
    setTopics(db, entryId, topics);
    setRecipients(db, entryId, recipientIds);
    return requireEntry(db, entryId);
  });
}

export interface Correction {
  summary: string;
  /** If absent, the stored outcome stays. Null clears it. */
  outcome?: string | null;
  reason?: string | null;
}

/** The earlier wording stays on file, in the `edits` of the entry. */
export function correctContactEntry(db: Db, entryId: string, correction: Correction): ContactEntry {
  const summary = correction.summary.trim();
  if (!summary) throw new FamilyError('A correction needs the corrected wording.');
  const stored = requireEntry(db, entryId);
  const { outcome = stored.outcome, reason } = correction;
  const now = nowIso();
  return inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO contact_entry_edit (id, entry_id, previous_summary, previous_outcome, reason, edited_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
    ).run(randomUUID(), entryId, stored.summary, stored.outcome, reason?.trim() || null, now);
    sql(db, 'UPDATE contact_entry SET summary = ?, outcome = ?, updated_at = ? WHERE id = ?').run(
      summary,
      outcome,
      now,
      entryId,
    );
    return requireEntry(db, entryId);
  });
}

/** The entries of the other children on the same call stay. */
export function voidContactEntry(db: Db, entryId: string, reason: string): void {
  if (!reason.trim()) throw new FamilyError('Removing a contact entry needs a reason.');
  voidRow(db, 'contact_entry', entryId, reason);
}

interface ContactToDraft {
  yearId: string;
  behaviorEntryId: string;
  studentId: string;
  occurredAt?: string;
  tone?: ContactTone;
}

/**
 * A behavior record says that the family was called, but not what was said. So this creates a draft, which the teacher
 * completes later. There is only one draft for each behavior record and child. If she removed it, it is not created again,
 * and this returns undefined.
 */
export function draftContactFromBehavior(db: Db, input: ContactToDraft): ContactEntry | undefined {
  const { yearId, studentId, occurredAt, tone = 'concern' } = input;
  const commonNote = draftMark(input.behaviorEntryId);
  const drafted = sql<{ id: string }>(
    db,
    `SELECT entry.id FROM contact_entry AS entry JOIN contact_call AS call ON call.id = call_id
     WHERE common_note = ? AND student_id IN (SELECT value FROM json_each(?))`,
  ).get(commonNote, JSON.stringify(aliasSetFor(db, studentId)));
  if (drafted) return readContactEntry(db, drafted.id);
  return logContact(db, {
    yearId,
    studentIds: [studentId],
    method: 'call',
    direction: 'out',
    tone,
    occurredAt,
    commonNote,
    perStudent: { [studentId]: { topics: ['behavior'] } },
  })[0];
}

/** Returns the drafts that the teacher has not completed yet. */
export function draftedContacts(db: Db, studentId: string): ContactEntry[] {
  return listContactEntries(db, studentId).filter((entry) => isDraft(entry) && !isIndividualized(entry));
}
