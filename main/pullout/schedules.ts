import { SERVICE_LABELS, type ServiceKind } from '#shared/pullout/kinds';
import { generateAll, MOVE_REACH_DAYS, type PulloutCalendar } from '#shared/pullout/occurrences';
import type {
  PulloutException,
  PulloutOccurrence,
  PulloutSchedule,
  ScheduleMember,
} from '#shared/pullout/replies';
import { mapCycleDays } from '#shared/schedule/cycle';
import { addDays } from '#shared/time';
import { type Owned, ownedBy } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { namesInYear, resolveCanonical, STILL_HERE } from '../roster';
import { cycleDefinition, schoolDayChecker, withinYear } from '../schedule';

/** Reads all services and groups of a school year, and computes their sessions. */

/** The columns that the tables `service` and `service_group` have in common. */
export type Terms = Pick<
  PulloutSchedule,
  'kind' | 'provider' | 'location' | 'start' | 'end' | 'effectiveFrom' | 'effectiveUntil' | 'recurrence'
> & { label: string | null };

export const TERM_COLUMNS = `kind, label, provider, location, start_time AS start, end_time AS "end",
  effective_from AS effectiveFrom, effective_until AS effectiveUntil, recurrence`;

const OWNER = 'COALESCE(service_id, group_id) AS owner';
const OF_THE_YEAR = `(service_id IN (SELECT id FROM service WHERE year_id = :yearId)
  OR group_id IN (SELECT id FROM service_group WHERE year_id = :yearId))`;

export const serviceName = (kind: ServiceKind, label: string | null): string =>
  label?.trim() || SERVICE_LABELS[kind];

/**
 * Returns the services, then the groups, each in the order in which they were added. Leaves out removed children, but their
 * rows stay in the database in case the children are restored.
 */
export function schedulesFor(db: Db, yearId: string): PulloutSchedule[] {
  const read = <Row>(query: string) => sql<Row>(db, query).all({ yearId });
  const live = 'year_id = :yearId AND voided_at IS NULL';
  const services = read<Terms & { id: string; studentId: string }>(
    `SELECT id, student_id AS studentId, ${TERM_COLUMNS} FROM service
     WHERE ${live} AND ${STILL_HERE} ORDER BY rowid`,
  );
  const groups = read<Terms & { id: string; name: string }>(
    `SELECT id, name, ${TERM_COLUMNS} FROM service_group WHERE ${live} ORDER BY rowid`,
  );
  const places = read<Owned<Omit<ScheduleMember, 'goesBy'>>>(
    `SELECT group_id AS owner, id, student_id AS studentId, from_date AS "from", until_date AS until
     FROM service_group_member WHERE group_id IN (SELECT id FROM service_group WHERE year_id = :yearId)
       AND ${STILL_HERE} ORDER BY rowid`,
  );
  const weekdays = read<Owned<{ weekday: number }>>(
    `SELECT ${OWNER}, weekday FROM service_weekday WHERE ${OF_THE_YEAR} ORDER BY weekday`,
  );
  const cycleDays = read<Owned<{ id: string }>>(
    `SELECT ${OWNER}, cycle_day.id FROM service_cycle_day JOIN cycle_day ON cycle_day.id = cycle_day_id
     WHERE ${OF_THE_YEAR} ORDER BY ordinal`,
  );
  const exceptions = read<Owned<PulloutException>>(
    `SELECT ${OWNER}, id, kind, on_date AS onDate, new_date AS newDate, new_start AS newStart, new_end AS newEnd,
            from_date AS fromDate, until_date AS untilDate, anchor_date AS anchorDate, parity, note
     FROM service_exception WHERE ${OF_THE_YEAR} ORDER BY created_at, rowid`,
  );
  // A group can have children from several classes, so a page cannot look up their names. They are sent along.
  const nameOf = namesInYear(
    db,
    yearId,
    [...services, ...places].map(({ studentId }) => studentId),
  );

  const whole = (id: string, members: Omit<ScheduleMember, 'goesBy'>[]) => ({
    weekdays: ownedBy(weekdays, id).map(({ weekday }) => weekday),
    cycleDayIds: ownedBy(cycleDays, id).map((day) => day.id),
    exceptions: ownedBy(exceptions, id),
    members: members.map((member) => ({ ...member, goesBy: nameOf(member.studentId) })),
  });
  return [
    ...services.map(({ studentId, label, ...service }) => ({
      ...service,
      scope: 'service' as const,
      name: serviceName(service.kind, label),
      ...whole(service.id, [
        { id: null, studentId, from: service.effectiveFrom, until: service.effectiveUntil },
      ]),
    })),
    ...groups.map(({ label: _, ...group }) => ({
      ...group,
      scope: 'group' as const,
      ...whole(group.id, ownedBy(places, group.id)),
    })),
  ];
}

/** Includes schedules in which the child's place has ended or not begun yet. */
export function schedulesForStudent(db: Db, yearId: string, studentId: string): PulloutSchedule[] {
  const child = resolveCanonical(db, studentId);
  return schedulesFor(db, yearId).filter(({ members }) =>
    members.some((member) => member.studentId === child),
  );
}

/** Call this once per request: it computes a rotation day by day from its first day. */
export function calendarFor(db: Db, yearId: string, from: string, to: string): PulloutCalendar {
  const isSchoolDay = schoolDayChecker(db, yearId);
  const cycle = cycleDefinition(db, yearId);
  const reach = { from: addDays(from, -MOVE_REACH_DAYS), to: addDays(to, MOVE_REACH_DAYS) };
  const taught = withinYear(db, yearId, reach);
  const positions = cycle && mapCycleDays(cycle, taught.from, taught.to, isSchoolDay);
  return { isSchoolDay, cycleDayOf: (date) => positions?.get(date)?.cycleDayId ?? null };
}

export function occurrencesIn(db: Db, yearId: string, from: string, to: string): PulloutOccurrence[] {
  return generateAll(schedulesFor(db, yearId), from, to, calendarFor(db, yearId, from, to));
}

export function occurrencesOf(
  db: Db,
  yearId: string,
  scheduleId: string,
  from: string,
  to: string,
): PulloutOccurrence[] {
  const schedules = schedulesFor(db, yearId).filter(({ id }) => id === scheduleId);
  return schedules.length === 0 ? [] : generateAll(schedules, from, to, calendarFor(db, yearId, from, to));
}
