import type { TimeSpan } from '../schedule/day';
import type { CycleDayRemovalPreview } from '../schedule/replies';
import type { HalfOpenRange } from '../time';
import type { ExceptionKind, ServiceKind } from './kinds';

/** What a schedule hands down to each of its sessions. */
interface Session extends TimeSpan {
  /** One child's own service, or a session that a group shares. */
  scope: 'service' | 'group';
  kind: ServiceKind;
  name: string;
  provider: string | null;
  location: string | null;
}

export interface PulloutSchedule extends Session {
  id: string;
  effectiveFrom: string;
  /** The first day on which it no longer runs; null for an open end. */
  effectiveUntil: string | null;
  recurrence: 'weekly' | 'cycle';
  /** 0 for Sunday. */
  weekdays: number[];
  cycleDayIds: string[];
  exceptions: PulloutException[];
  /** Past, present and future ones. A service is a group of one. */
  members: ScheduleMember[];
}

export interface ScheduleMember extends HalfOpenRange {
  /** Of the place in a group; a service has none. */
  id: string | null;
  studentId: string;
  /** With the last name where another child of the year goes by the same one. */
  goesBy: string;
}

export interface PulloutException {
  id: string;
  kind: ExceptionKind;
  /** Cancel and move: the date on which the session was scheduled. */
  onDate: string | null;
  newDate: string | null;
  newStart: string | null;
  newEnd: string | null;
  /** Pause: from this day up to, but not on, `untilDate`. */
  fromDate: string | null;
  untilDate: string | null;
  /** Alternate: parity 0 keeps the week of this date and every second one, parity 1 the others. */
  anchorDate: string | null;
  parity: 0 | 1 | null;
  note: string | null;
}

/** One session, on the date where it lands. */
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
  /** Everybody who is out for any part of it. */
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
  /** On how many dates. */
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
