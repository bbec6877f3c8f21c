import type { TimeSpan } from '../schedule/day';
import type { CycleDayRemovalPreview } from '../schedule/replies';
import type { HalfOpenRange } from '../time';
import type { ExceptionKind, ServiceKind } from './kinds';

/** The fields that a schedule and its sessions have in common. */
interface Session extends TimeSpan {
  /** "service" for one child's own sessions, "group" for sessions that several children share. */
  scope: 'service' | 'group';
  kind: ServiceKind;
  name: string;
  provider: string | null;
  location: string | null;
}

export interface PulloutSchedule extends Session {
  id: string;
  effectiveFrom: string;
  /** The day after the last one. Null if the schedule has no end. */
  effectiveUntil: string | null;
  recurrence: 'weekly' | 'cycle';
  /** From 0 for Sunday to 6 for Saturday. */
  weekdays: number[];
  cycleDayIds: string[];
  exceptions: PulloutException[];
  /** Past, present and future members. A service has exactly one. */
  members: ScheduleMember[];
}

export interface ScheduleMember extends HalfOpenRange {
  /** The id of the child's place in the group. Null for a service. */
  id: string | null;
  studentId: string;
  /** Includes the last name if another child of the school year goes by the same name. */
  goesBy: string;
}

export interface PulloutException {
  id: string;
  kind: ExceptionKind;
  /** For a cancelled or moved session: the date for which it was scheduled. */
  onDate: string | null;
  newDate: string | null;
  newStart: string | null;
  newEnd: string | null;
  /** For a pause: its first day. `untilDate` is the first day after it. */
  fromDate: string | null;
  untilDate: string | null;
  /**
   * For a service that runs every second week: with `parity` 0, it runs in the week of this date. With 1, it runs in the
   * weeks between.
   */
  anchorDate: string | null;
  parity: 0 | 1 | null;
  note: string | null;
}

/** One session. If it was moved, `date` is the new date. */
export interface PulloutOccurrence extends Session {
  scheduleId: string;
  date: string;
  movedFrom: (TimeSpan & { date: string }) | null;
  studentIds: string[];
}

interface BlockOnDate extends TimeSpan {
  date: string;
  blockId: string;
  blockLabel: string;
}

export interface BlockLoad extends BlockOnDate {
  /** The children who are out for any part of the block. */
  studentIds: string[];
  byKind: { kind: ServiceKind; name: string; studentIds: string[] }[];
}

export interface WorstBlock extends BlockOnDate {
  studentsOut: number;
  breakdown: { kind: ServiceKind; name: string; count: number }[];
}

export interface MissedBlock {
  blockId: string;
  blockLabel: string;
  subjectId: string | null;
  /** On how many dates the child misses some of the block. */
  times: number;
  minutes: number;
  causes: string[];
}

export interface OutNowRow extends Pick<Session, 'name' | 'kind' | 'location'> {
  studentId: string;
  back: string;
}

export interface PulloutWeekOverlay {
  days: { date: string; cycleDayLabel: string | null; loads: BlockLoad[] }[];
  worst: WorstBlock[];
}

export interface EventConflictSummary {
  studentIds: string[];
  students: { id: string; name: string }[];
  services: { name: string; count: number; students: string[] }[];
}

export interface PulloutReplies {
  'pullout:schedules': { schedules: PulloutSchedule[] };
  'pullout:add-service': { serviceId: string };
  'pullout:update-service': { ok: true };
  'pullout:end-service': { ok: true };
  'pullout:void-service': { ok: true };
  'pullout:add-group': { groupId: string };
  'pullout:update-group': { ok: true };
  'pullout:void-group': { ok: true };
  'pullout:add-member': { memberId: string };
  'pullout:end-membership': { ok: true };
  'pullout:remove-membership': { ok: true };
  'pullout:add-exception': { exceptionId: string };
  'pullout:remove-exception': { ok: true };
  'pullout:week': PulloutWeekOverlay;
  'pullout:missed': { missed: MissedBlock[] };
  'pullout:out-now': { out: OutNowRow[] };
  'schedule:preview-remove-cycle-day': { consequence: CycleDayRemovalPreview };
  'schedule:remove-cycle-day': { ok: true };
  'pullout:event-conflicts': EventConflictSummary;
}
