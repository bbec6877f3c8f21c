import type { AttendanceReason } from './kinds';

/** Why a child was away, with the excusal that was decided when it was entered. */
export interface Occurrence {
  reason: AttendanceReason;
  excused: boolean;
  note: string | null;
}

/** One child's day, as everybody reads it. */
export interface AttendanceDay {
  studentId: string;
  date: string;
  /** Until the register is taken, the day counts for nothing. */
  taken: boolean;
  status: 'present' | 'absent';
  outIntervals: OutInterval[];
  absence?: Occurrence;
  tardy?: Occurrence & { arrival: string };
}

/** A time out of the room. */
export interface OutInterval extends Occurrence {
  id: string;
  departure: string;
  /** Null while the child is still out. */
  returned: string | null;
  /** The order of entry within the day. */
  sort: number;
}
