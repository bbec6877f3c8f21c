import { randomUUID } from 'node:crypto';
import { MOVE_REACH_DAYS } from '#shared/pullout/occurrences';
import type { PulloutException } from '#shared/pullout/replies';
import { daysBetween, nowIso } from '#shared/time';
import { weekdayName } from '#shared/week';
import { withChanges } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { schoolDayChecker } from '../schedule';
import { PulloutError } from './error';
import { occurrencesOf, schedulesFor } from './schedules';

/** Adds and removes exceptions, such as a cancelled or moved session. They are settings, so a wrong one is deleted. */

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

/** The fields that each kind of exception uses. `addException` ignores those of the other kinds. */
const SAYS: Record<PulloutException['kind'], (keyof Fields)[]> = {
  cancel: ['onDate'],
  move: ['onDate', 'newDate', 'newStart', 'newEnd'],
  pause: ['fromDate', 'untilDate'],
  alternate: ['anchorDate', 'parity'],
};

export function addException(
  db: Db,
  yearId: string,
  { kind, ...given }: Pick<PulloutException, 'kind'> & Partial<Fields>,
): string {
  const said = ['serviceId', 'groupId', 'note', ...SAYS[kind]];
  const fields = Object.entries(given).filter(([name]) => said.includes(name));
  const exception = withChanges<Fields>(NOT_GIVEN, Object.fromEntries(fields));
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
    // The program looks for a moved session only this far from its old date. A session that was moved further would be shown
    // on neither day.
    if (kind === 'move' && Math.abs(daysBetween(onDate, target)) > MOVE_REACH_DAYS)
      throw new PulloutError(`A session can be moved by at most ${MOVE_REACH_DAYS} days.`);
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

/**
 * Returns the date for which the session on `date` was first scheduled. Exceptions are stored with that date, even after a
 * move.
 */
function scheduledDate(
  db: Db,
  yearId: string,
  scheduleId: string,
  date: string,
  verb: 'cancel' | 'move',
): string {
  const sessions = occurrencesOf(db, yearId, scheduleId, date, date);
  const session = sessions.find(({ movedFrom }) => !movedFrom || movedFrom.date === date) ?? sessions[0];
  if (session?.movedFrom && verb === 'move')
    throw new PulloutError(
      `${session.name} was moved already, from ${session.movedFrom.date}. Undo that move first, then it can be moved again.`,
    );
  if (session) return session.movedFrom?.date ?? date;
  const name = schedulesFor(db, yearId).find(({ id }) => id === scheduleId)?.name ?? 'This pull-out';
  throw new PulloutError(
    `${name} does not meet on ${weekdayName(date)} ${date}, so there is nothing to ${verb}.`,
  );
}

export function removeException(db: Db, exceptionId: string): void {
  sql(db, 'DELETE FROM service_exception WHERE id = ?').run(exceptionId);
}
