/*
 * Stores the windows in `cold_call_free`, lists them, and tells whether a date falls in one. Reads
 * go through `listColdCallFree`; adding and updating also end there, by way of `readWindow`, to
 * return the stored row with the child's name. To test many children or dates, load the ranges of
 * a class once with `coldCallFreeRanges` and pass them to `isColdCallFree`, which runs no query.
 * Dates are compared as text in both SQL and TypeScript, so they must all have the form
 * year-month-day with leading zeros.
 */
import { randomUUID } from 'node:crypto';
import type { ColdCallFreeWindow } from '#shared/groups/replies';
import { goesBy, type StudentName } from '#shared/roster/names';
import { nowIso } from '#shared/time';
import { withChanges } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { GroupsError } from './error';

/**
 * Cold-call-free windows: the days on which a child is not called on, both ends included. Only the teacher ever sees them.
 */

interface Filter {
  id?: string;
  sectionId?: string;
  studentId?: string;
  /**
   * Keeps the windows that hold on this date. One without an end covers every date from its start.
   */
  coveringDate?: string;
}

/** A window without a class holds in every class. So the list of each class includes it. */
export function listColdCallFree(db: Db, filter: Filter = {}): ColdCallFreeWindow[] {
  // A filter left out becomes null, which the query reads as no restriction.
  const { id = null, sectionId = null, coveringDate = null } = filter;
  const studentId = filter.studentId ? resolveCanonical(db, filter.studentId) : null;
  return sql<Omit<ColdCallFreeWindow, 'studentName'> & StudentName>(
    db,
    `SELECT spared.id, student_id AS studentId, section_id AS sectionId, from_date AS "from", until_date AS until,
            note, first_name, last_name, preferred_name
     FROM cold_call_free AS spared JOIN student ON student.id = student_id
     WHERE (:id IS NULL OR spared.id = :id)
       AND (:studentId IS NULL OR student_id = :studentId)
       AND (:sectionId IS NULL OR section_id IS NULL OR section_id = :sectionId)
       AND (:coveringDate IS NULL
            OR (from_date <= :coveringDate AND (until_date IS NULL OR until_date >= :coveringDate)))
     ORDER BY from_date DESC, spared.rowid DESC`,
  )
    .all({ id, studentId, sectionId, coveringDate })
    .map(({ first_name, last_name, preferred_name, ...window }) => ({
      ...window,
      studentName: goesBy({ first_name, last_name, preferred_name }),
    }));
}

export type ColdCallFreeRange = Pick<ColdCallFreeWindow, 'studentId' | 'from' | 'until'>;

/** Returns all windows that hold in a class, also past and future ones. */
export const coldCallFreeRanges = (db: Db, sectionId: string): ColdCallFreeRange[] =>
  listColdCallFree(db, { sectionId }).map(({ studentId, from, until }) => ({ studentId, from, until }));

/**
 * Doesn't look at the class, so `ranges` must already belong to the class in question. A window
 * from 2026-09-08 until 2026-09-10 covers the 10th but not the 11th.
 */
export const isColdCallFree = (
  ranges: readonly ColdCallFreeRange[],
  studentId: string,
  date: string,
): boolean =>
  ranges.some(
    (range) =>
      range.studentId === studentId && range.from <= date && (range.until === null || date <= range.until),
  );

interface NewWindow {
  studentId: string;
  sectionId?: string | null;
  from: string;
  until?: string | null;
  note?: string | null;
}

export function addColdCallFree(db: Db, input: NewWindow): ColdCallFreeWindow {
  const { sectionId = null, from, until = null, note = null } = input;
  // A window for all classes names no class whose year could be checked.
  if (sectionId) assertClassYearOpen(db, sectionId);
  assertInOrder(from, until);
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO cold_call_free (id, student_id, section_id, from_date, until_date, note, created_at, updated_at)
     VALUES (:id, :studentId, :sectionId, :from, :until, :note, :now, :now)`,
  ).run({
    id,
    studentId: resolveCanonical(db, input.studentId),
    sectionId,
    from,
    until,
    note,
    now: nowIso(),
  });
  // Read back because the insert doesn't know `studentName`, which comes from the student table.
  return readWindow(db, id);
}

export function updateColdCallFree(
  db: Db,
  windowId: string,
  changes: Partial<Pick<ColdCallFreeWindow, 'from' | 'until' | 'note'>>,
): ColdCallFreeWindow {
  // The changes are laid over the stored window, so that a single new date is checked against the
  // other, stored one. Moving only `from` to 2026-09-12 in a window that ends on 2026-09-10 is
  // refused. An unknown id throws here, before the update.
  const { id, from, until, note } = withChanges(readWindow(db, windowId), changes);
  assertInOrder(from, until);
  sql(
    db,
    `UPDATE cold_call_free SET from_date = :from, until_date = :until, note = :note, updated_at = :now
     WHERE id = :id`,
  ).run({ id, from, until, note, now: nowIso() });
  return readWindow(db, id);
}

export function removeColdCallFree(db: Db, windowId: string): void {
  sql(db, 'DELETE FROM cold_call_free WHERE id = ?').run(windowId);
}

function readWindow(db: Db, id: string): ColdCallFreeWindow {
  const [window] = listColdCallFree(db, { id });
  // The list is empty when no window has this id, which leaves `window` undefined.
  if (!window) throw new GroupsError('That cold-call-free window no longer exists.');
  return window;
}

function assertInOrder(from: string, until: string | null): void {
  // Equal dates pass and make a window of one day.
  if (until !== null && until < from)
    throw new GroupsError('A cold-call-free window cannot end before it starts.');
}
