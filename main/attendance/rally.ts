import type { AttendanceDay } from '#shared/attendance/day';
import { expectedAtRally, notExpectedAtRally, RALLY_CAPTION, rallyHeadline } from '#shared/attendance/rally';
import type { RallyRosterResult } from '#shared/attendance/replies';
import { displayNames } from '#shared/roster/names';
import { byLocale } from '#shared/text/order';
import type { Db } from '../db/sql';
import { classListOn } from '../roster';
import { daysOn, sectionDay } from './days';

/**
 * Lists the children to be counted at the rally point, and those who are not accounted for. Both lists are made from the
 * class list, so no child can be missing from both. The register only decides which of the two a child is in.
 */
export function rallyRoster(db: Db, sectionId: string, date: string, at: string): RallyRosterResult {
  const children = [...displayNames(classListOn(db, sectionId, date))]
    .map(([studentId, studentName]) => ({ studentId, studentName }))
    .sort((a, b) => byLocale(a.studentName, b.studentName));
  // Another class can have taken the attendance of a child who is in two classes, or has changed class today.
  const days = daysOn(
    db,
    children.map(({ studentId }) => studentId),
    date,
  );
  const here = new Set(expectedAtRally(days, at));
  const why = new Map(notExpectedAtRally(days, at).map(({ studentId, ...entry }) => [studentId, entry]));

  const expected = children.filter(({ studentId }) => here.has(studentId));
  const notExpected = children
    .filter(({ studentId }) => !here.has(studentId))
    .map((child) => ({ ...child, ...(why.get(child.studentId) ?? NO_RECORD) }));
  const isTaken = ({ taken }: AttendanceDay) => taken;
  const marked = days.filter(isTaken).length;
  return {
    at,
    expected,
    notExpected,
    caption: RALLY_CAPTION,
    enrolled: children.length,
    // If other classes have taken the attendance of all children, this class has no register to take.
    registerTaken: marked === children.length || sectionDay(db, sectionId, date).some(isTaken),
    headline: rallyHeadline({
      enrolled: children.length,
      registerTaken: marked > 0,
      expected: expected.length,
      unaccounted: notExpected.length,
    }),
  };
}

const NO_RECORD = {
  reason: 'no-record',
  detail: 'no attendance was marked for this child today',
} as const;
