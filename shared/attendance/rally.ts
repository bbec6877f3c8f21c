import type { AttendanceDay, OutInterval } from './day';

/**
 * Finds out which children should be at the rally point of a fire drill at a certain time. Each child with an
 * `AttendanceDay` is either expected there or gets one `NotExpectedEntry`.
 */

export interface NotExpectedEntry {
  studentId: string;
  reason: 'not-taken' | 'absent' | 'not-yet-arrived' | 'signed-out';
  detail?: string;
}

/**
 * Returns undefined if the child should be there. At the minute of leaving, the child is already gone. At the minute of
 * returning, the child is back.
 */
function whyNotExpected(day: AttendanceDay, time: string): Omit<NotExpectedEntry, 'studentId'> | undefined {
  if (!day.taken) return { reason: 'not-taken' };
  if (day.status !== 'present') return { reason: 'absent' };
  if (day.tardy && day.tardy.arrival > time)
    return { reason: 'not-yet-arrived', detail: `expected ${day.tardy.arrival}` };
  const out = day.outIntervals.find(
    ({ departure, returned }) => departure <= time && (returned === null || returned > time),
  );
  return out && { reason: 'signed-out', detail: outSentence(out) };
}

const outSentence = ({ departure, returned }: OutInterval) =>
  returned === null ? `out since ${departure}` : `out ${departure}–${returned}`;

/**
 * Returns "expected 10:30" or "out 09:00–13:15" if the child is away at `time`, but arrives or returns later that day. It
 * does not matter whether the child leaves again after that.
 */
export function comesLater({ tardy, outIntervals }: AttendanceDay, time: string): string | undefined {
  if (tardy && tardy.arrival > time) return `expected ${tardy.arrival}`;
  const out = outIntervals.find(
    ({ departure, returned }) => departure <= time && returned !== null && returned > time,
  );
  return out && outSentence(out);
}

export const isExpectedAtRally = (day: AttendanceDay, time: string): boolean =>
  whyNotExpected(day, time) === undefined;

export const expectedAtRally = (days: readonly AttendanceDay[], time: string): string[] =>
  days.filter((day) => isExpectedAtRally(day, time)).map(({ studentId }) => studentId);

export const notExpectedAtRally = (days: readonly AttendanceDay[], time: string): NotExpectedEntry[] =>
  days.flatMap((day) => {
    const why = whyNotExpected(day, time);
    return why ? [{ studentId: day.studentId, ...why }] : [];
  });

export const RALLY_CAPTION = 'reflects attendance as marked at print time — verify against the sign-out log';

interface RallyCounts {
  enrolled: number;
  registerTaken: boolean;
  expected: number;
  unaccounted: number;
}

/**
 * Returns the sentence above the list for a fire drill. It tells how many children to count, and how many are not accounted
 * for.
 */
export function rallyHeadline({ enrolled, registerTaken, expected, unaccounted }: RallyCounts): string {
  if (enrolled === 0)
    return 'Nobody is enrolled in this class on this date — there is no one to account for.';
  if (!registerTaken)
    return `The register has not been taken. ${enrolled === 1 ? 'The 1 child is' : `All ${enrolled} children are`} listed as NOT ACCOUNTED FOR — count every one of them.`;
  if (unaccounted === 0)
    return `${expected === 1 ? '1 child' : `All ${expected} children`} should be here. Count them.`;
  return `${expected} should be here; ${unaccounted} NOT ACCOUNTED FOR — check each one below.`;
}
