import type { AttendanceDay } from './day';

/** Counts only days on which the register was taken. Excused and unexcused are never added together. */
export interface AttendanceTally {
  takenDays: number;
  absentExcused: number;
  absentUnexcused: number;
  tardyExcused: number;
  tardyUnexcused: number;
  /** Days on which the child left and did not come back. */
  leftEarly: number;
  outIntervals: number;
  /** Includes days on which the child came late or left early. */
  presentDays: number;
}

export const EMPTY_TALLY: AttendanceTally = {
  takenDays: 0,
  absentExcused: 0,
  absentUnexcused: 0,
  tardyExcused: 0,
  tardyUnexcused: 0,
  leftEarly: 0,
  outIntervals: 0,
  presentDays: 0,
};

export function tally(days: readonly AttendanceDay[]): AttendanceTally {
  const counts = { ...EMPTY_TALLY };
  for (const { taken, status, absence, tardy, outIntervals } of days) {
    if (!taken) continue;
    counts.takenDays += 1;
    if (status === 'absent') {
      counts[absence?.excused ? 'absentExcused' : 'absentUnexcused'] += 1;
      continue;
    }
    counts.presentDays += 1;
    if (tardy) counts[tardy.excused ? 'tardyExcused' : 'tardyUnexcused'] += 1;
    counts.outIntervals += outIntervals.length;
    if (outIntervals.some(({ returned }) => returned === null)) counts.leftEarly += 1;
  }
  return counts;
}

/**
 * Returns the percentage of days on which the child was present, rounded half up: "98.3". Only days on which the register
 * was taken count. Null if there are none.
 */
export function attendanceRate({ takenDays, presentDays }: AttendanceTally): string | null {
  if (takenDays === 0) return null;
  const tenths = Math.floor((presentDays * 2000 + takenDays) / (takenDays * 2));
  return `${Math.floor(tenths / 10)}.${tenths % 10}`;
}
