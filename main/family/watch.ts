import type { FreshnessReport } from '#shared/print/freshness';
import { todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import {
  type DocumentScope,
  type DocumentWatch,
  documentFreshness,
  ofStudents,
  type WatchedRows,
  watching,
} from '../print';
import { CHILDREN, classListOn, resolveCanonical } from '../roster';
import { barredIn, pickupsForDocuments } from './pickup';

/**
 * Lists the records that documents about a child's adults are printed from, and tells whether a printed copy is still right.
 */

export const ADULTS_WITH_PHONES: WatchedRows[] = [
  { table: 'adult', where: ofStudents },
  {
    table: 'adult_phone phone JOIN adult ON adult.id = phone.adult_id',
    where: ofStudents,
    changedAt: 'phone.updated_at',
    live: 'phone.voided_at IS NULL AND adult.voided_at IS NULL',
  },
];

/**
 * Counts the rows that meet a condition about dates. If a ban is entered on Friday for Monday, Friday's page does not show
 * it. On Monday no row changes, but the page is out of date from then on. The count shows that.
 */
const byThen = (table: string, ...conditions: string[]): WatchedRows[] =>
  conditions.map((live) => ({ table, where: ofStudents, live }));

const ANSWERS: WatchedRows[] = [
  { table: 'pickup_authorization', where: ofStudents, live: 'TRUE' },
  ...byThen('pickup_authorization', 'effective_from <= :asOf', 'effective_until <= :asOf'),
];

const holds = (ban: string) =>
  `${ban}.status = 'not-authorized' AND ${ban}.effective_from <= :asOf AND ifnull(${ban}.effective_until > :asOf, TRUE)`;

/**
 * Counts the adults who have no ban of their own, but are barred because they could be the same person as a barred adult. A
 * page that was printed before this applied to them can still say that they may collect the child. This count is added to
 * those of `ANSWERS`. Each adult counts as 1000, so that the total changes even if other ranges begin or end on the same
 * day.
 */
const REACHED_BY_NAME: WatchedRows = {
  table: `pickup_authorization ban
    JOIN adult barred ON barred.id = ban.adult_id
    JOIN adult entry ON entry.student_id = ban.student_id AND entry.id <> barred.id
      AND can_be_same_person(entry.name, entry.relationship, barred.name, barred.relationship)`,
  where: (students) => `ban.${ofStudents(students)} AND ${holds('ban')}`,
  changedAt: null,
  live: `1000 * (barred.voided_at IS NULL AND entry.voided_at IS NULL
    AND NOT EXISTS (SELECT 1 FROM pickup_authorization own WHERE own.adult_id = entry.id AND ${holds('own')}))`,
};

export const PICKUP: WatchedRows[] = [...ANSWERS, REACHED_BY_NAME];

/** The records behind a document that leaves out adults who must not collect the child, but does not say who may. */
export const BANS: WatchedRows[] = [
  ...ANSWERS.map((rows) => ({
    ...rows,
    where: (students: string) => `${ofStudents(students)} AND status = 'not-authorized'`,
  })),
  REACHED_BY_NAME,
];

export const DISMISSAL: WatchedRows[] = [
  { table: 'dismissal_pattern', where: ofStudents, live: 'FALSE' },
  {
    table: 'dismissal_slot',
    where: (students) => `pattern_id IN (SELECT id FROM dismissal_pattern WHERE ${ofStudents(students)})`,
    live: 'TRUE',
  },
  {
    // A page shows only the one-day changes for its own day. Each counts as the number of that day, so that the total
    // differs between two days with one change each.
    table: 'dismissal_override',
    where: (students) => `${ofStudents(students)} AND day_date = :asOf`,
    live: 'julianday(day_date) * (voided_at IS NULL AND method IS NOT NULL)',
  },
];

/**
 * Counts the details that `dismissalsForDocuments` may leave out, because an adult must not collect the child. An emergency
 * sheet of an earlier version still has them, so it can name that adult as the way home. That version also counted the
 * one-day changes of all days. So each detail counts as 1000 here: the totals differ, and the sheet is out of date.
 */
const LEFT_OUT: WatchedRows = {
  table: 'dismissal_slot slot JOIN dismissal_pattern pattern ON pattern.id = slot.pattern_id',
  where: ofStudents,
  changedAt: null,
  live: `1000 * (ifnull(slot.detail, '') <> ''
    AND EXISTS (SELECT 1 FROM pickup_authorization ban WHERE ban.student_id = pattern.student_id AND ${holds('ban')}))`,
};

export const CUSTODY: WatchedRows[] = [
  { table: 'family_note', where: (students) => `${ofStudents(students)} AND is_custody = 1` },
];

const SHEET_ROWS = {
  health: [{ table: 'health_flag', where: ofStudents }],
  'guardian contacts': ADULTS_WITH_PHONES,
  'pickup authorization': PICKUP,
  custody: CUSTODY,
  'medical contacts': [{ table: 'medical_contact', where: ofStudents }],
  dismissal: [...DISMISSAL, LEFT_OUT],
  roster: [...CHILDREN, { table: 'enrollment', where: ofStudents }],
} satisfies Record<string, WatchedRows[]>;

const watchFor = (document: string, label: string, rows: Record<string, WatchedRows[]>): DocumentWatch => ({
  document,
  label,
  lead: 'The copy in the office is out of date',
  ...watching(rows),
});

export const SHEET_WATCH = watchFor('emergency-sheet', 'emergency sheet', SHEET_ROWS);
export const ROSTER_WATCH = watchFor('emergency-roster', 'emergency roster', {
  ...SHEET_ROWS,
  // The roster lists a child only from the first to the last day in the class. Both can be entered ahead.
  roster: [
    ...SHEET_ROWS.roster,
    ...byThen(
      'enrollment',
      'voided_at IS NULL AND join_date <= :asOf',
      'voided_at IS NULL AND leave_date < :asOf',
    ),
  ],
});

export interface SheetScope {
  /** For the emergency sheet of one child. If absent, the scope is the emergency roster of the class. */
  studentId?: string;
  sectionId?: string;
  yearId: string;
  asOf?: string;
}

/**
 * For a merged child, uses the id of the surviving record. The merge has moved rows to that record, and their changes would
 * go unnoticed under the old id.
 */
export const sheetScope = (db: Db, { studentId, sectionId = '', yearId, asOf }: SheetScope): DocumentScope =>
  studentId
    ? { kind: 'student', id: resolveCanonical(db, studentId), yearId, asOf }
    : { kind: 'section', id: sectionId, yearId, asOf };

/** Tells whether the copy in the office still matches the records. */
export function sheetFreshnessFor(db: Db, sheet: SheetScope, today = todayIso()): FreshnessReport {
  const watch = sheet.studentId ? SHEET_WATCH : ROSTER_WATCH;
  const scope = sheetScope(db, sheet);
  const freshness = documentFreshness(db, watch, scope, today);
  const page = { ...scope, asOf: freshness.asOf ?? today };
  return { ...freshness, ...lostBan(db, watch.lead, page, freshness.changed, today) };
}

/**
 * Finds bans that apply today, but are missing on a page that was printed for a future day, because they end before that
 * day. Somebody may be using the page today. Returns what this changes in the page's freshness report, or null if no ban is
 * missing. Also returns null if `changed` already says that the page is out of date about who may collect a child.
 */
export function lostBan(
  db: Db,
  lead: string,
  page: DocumentScope & { asOf: string },
  changed: readonly string[],
  today: string,
): Omit<FreshnessReport, 'printedAt' | 'asOf'> | null {
  const input = 'pickup authorization';
  if (page.asOf <= today || changed.includes(input)) return null;
  const onPaper = barredOn(db, page, page.asOf);
  if (barredOn(db, page, today).every((adultId) => onPaper.includes(adultId))) return null;
  const reason = `${lead}: it was made for ${page.asOf}, and a DO NOT RELEASE that holds today is not on it.`;
  return { state: 'stale-changed', stale: true, changed: [input], reason };
}

/** Returns the ids of the adults who are barred on a page for this date. */
function barredOn(db: Db, { kind, id }: DocumentScope, date: string): string[] {
  const children = kind === 'student' ? [id] : classListOn(db, id, date).map((child) => child.id);
  const pickupFor = pickupsForDocuments(db, children, date);
  return children.flatMap((child) => [...barredIn(pickupFor(child))]);
}
