import type { AttendanceReason } from './kinds';

/**
 * The reason for an absence, a late arrival or a time out of the room. `excused` was decided when the reason was entered,
 * and stays if the school's rule changes later.
 */
export interface Occurrence {
  reason: AttendanceReason;
  excused: boolean;
  note: string | null;
}

export interface AttendanceDay {
  studentId: string;
  date: string;
  /** Whether the register was taken. If not, the day is left out of all totals and patterns. */
  taken: boolean;
  status: 'present' | 'absent';
  outIntervals: OutInterval[];
  absence?: Occurrence;
  tardy?: Occurrence & { arrival: string };
}

/** A time in which the child was out of the room. */
export interface OutInterval extends Occurrence {
  id: string;
  departure: string;
  /** Null if the child has not come back. */
  returned: string | null;
  /** The place of this interval among those of the day, in the order in which they were entered. */
  sort: number;
}
