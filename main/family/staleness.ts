import type { StalenessRow } from '#shared/family/replies';
import { type ContactRecord, DEFAULT_STALE_WEEKS, stalenessForSection } from '#shared/family/staleness';
import { goesBy, legalName, toldApart } from '#shared/roster/names';
import { todayIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { classRoll, rowsByChild } from '../roster';
import { adultsOf } from './adults';
import { FamilyError } from './error';
import { pickupsOn } from './pickup';

/** Returns how long ago each family of a class was last spoken to about their own child, longest ago first. */
export function sectionStaleness(
  db: Db,
  {
    sectionId,
    yearId,
    asOf = todayIso(),
    staleWeeks = DEFAULT_STALE_WEEKS,
  }: { sectionId: string; yearId: string; asOf?: string; staleWeeks?: number },
): StalenessRow[] {
  const year = sql<{ periodFrom: string; periodTo: string }>(
    db,
    'SELECT start_date AS periodFrom, end_date AS periodTo FROM school_year WHERE id = ?',
  ).get(yearId);
  if (!year) throw new FamilyError('That school year no longer exists.');

  const students = classRoll(db, sectionId);
  const ids = students.map(({ id }) => id);
  const called = toldApart(
    students.map((student) => ({ id: student.id, goesBy: goesBy(student), fullName: legalName(student) })),
  );
  const names = new Map(ids.map((id, index) => [id, called[index] ?? '']));
  const contactsFor = contactsOf(db, ids, yearId);
  const adultsFor = adultsOf(db, ids);
  const adults = new Map(ids.map((id) => [id, adultsFor(id).map(({ id, name }) => ({ id, name }))]));
  const pickupFor = pickupsOn(db, ids, asOf);

  return stalenessForSection(
    ids,
    ids.flatMap(contactsFor),
    new Map(ids.map((id) => [id, (adults.get(id) ?? []).map((adult) => adult.id)])),
    asOf,
    { staleWeeks, ...year },
  ).map((row) => ({
    ...row,
    name: names.get(row.studentId) ?? '',
    adults: adults.get(row.studentId) ?? [],
    bans: pickupFor(row.studentId).bans,
  }));
}

/**
 * SQLite never reorders the tables of a CROSS JOIN. So the query starts with the entries of these children, and does not
 * read every call of the year.
 */
export function contactsOf(
  db: Db,
  studentIds: string[],
  yearId: string,
): (studentId: string) => ContactRecord[] {
  const rows = rowsByChild<Omit<ContactRecord, 'studentId' | 'recipientIds'> & { recipientIds: string }>(
    db,
    studentIds,
    `SELECT student_id AS owner, entry.id AS entryId, substr(occurred_at, 1, 10) AS date, tone,
            summary,
            (SELECT json_group_array(adult_id) FROM contact_entry_recipient WHERE entry_id = entry.id) AS recipientIds
     FROM contact_entry AS entry CROSS JOIN contact_call AS call ON call.id = call_id
     WHERE student_id IN (SELECT value FROM json_each(?)) AND year_id = ? AND entry.voided_at IS NULL
     ORDER BY occurred_at, entry.rowid`,
    yearId,
  );
  return (studentId) =>
    rows(studentId).map((row) => ({ ...row, studentId, recipientIds: JSON.parse(row.recipientIds) }));
}
