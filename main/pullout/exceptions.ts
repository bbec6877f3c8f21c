import { randomUUID } from 'node:crypto';
import type { PulloutException } from '#shared/pullout/replies';
import { nowIso } from '#shared/time';
import { weekdayName } from '#shared/week';
import { withChanges } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { schoolDayChecker } from '../schedule/school-days';
import { PulloutError } from './error';
import { occurrencesOf, schedulesFor } from './schedules';

/** Every reason for which a session is missing or elsewhere. They are settings: a wrong one is deleted. */

type Fields = Omit<PulloutException, 'id' | 'kind'> & { serviceId: string | null; groupId: string | null };

const NOT_GIVEN: Fields = {
  serviceId: null,
  groupId: null,
  onDate: null,
  newDate: null,
  newStart: null,
  newEnd: null,
  fromDate: null,
  untilDate: null,
  anchorDate: null,
  parity: null,
  note: null,
};

export function addException(
  db: Db,
  yearId: string,
  { kind, ...given }: Pick<PulloutException, 'kind'> & Partial<Fields>,
): string {
  const exception = withChanges(NOT_GIVEN, given);
  const { serviceId, groupId, newDate, note } = exception;
  const owner = serviceId ?? groupId;
  if (owner === null || (serviceId !== null && groupId !== null))
    throw new PulloutError('An exception belongs to exactly one service or group.');

  let { onDate } = exception;
  if (onDate !== null && (kind === 'cancel' || kind === 'move')) {
    const target = newDate ?? onDate;
    if (kind === 'move' && !schoolDayChecker(db, yearId)(target))
      throw new PulloutError(`${target} is not a school day, so nothing can be moved to it.`);
    onDate = scheduledDate(db, yearId, owner, onDate, kind);
  }

  const id = randomUUID();
  sql(
    db,
    `INSERT INTO service_exception (id, service_id, group_id, kind, on_date, new_date, new_start, new_end,
                                    from_date, until_date, anchor_date, parity, note, created_at, updated_at)
     VALUES (:id, :serviceId, :groupId, :kind, :onDate, :newDate, :newStart, :newEnd,
             :fromDate, :untilDate, :anchorDate, :parity, :note, :now, :now)`,
  ).run({ ...exception, id, kind, onDate, note: note?.trim() || null, now: nowIso() });
  return id;
}

/** The date under which the session of this day is known. One that was moved here still goes by its old date. */
function scheduledDate(db: Db, yearId: string, scheduleId: string, date: string, verb: string): string {
  const dates = occurrencesOf(db, yearId, scheduleId, date, date).map(
    ({ movedFrom }) => movedFrom?.date ?? date,
  );
  const scheduled = dates.includes(date) ? date : dates[0];
  if (scheduled) return scheduled;
  const name = schedulesFor(db, yearId).find(({ id }) => id === scheduleId)?.name ?? 'This pull-out';
  throw new PulloutError(
    `${name} does not meet on ${weekdayName(date)} ${date}, so there is nothing to ${verb}.`,
  );
}

export function removeException(db: Db, exceptionId: string): void {
  sql(db, 'DELETE FROM service_exception WHERE id = ?').run(exceptionId);
}
