import { Refusal } from '#shared/refusal';
import { type CycleDay, type CycleDefinition, validateCycle, weekdayOf } from '#shared/schedule/cycle';
import type { CalendarKind } from '#shared/schedule/kinds';
import { type Db, sql } from '../db/sql';

export class ScheduleError extends Refusal {}

/** The one answer to whether there is school on a date. It keeps the marks that it read when it was made. */
export function schoolDayChecker(db: Db, yearId: string): (date: string) => boolean {
  const year = sql<{ start_date: string; end_date: string }>(
    db,
    'SELECT start_date, end_date FROM school_year WHERE id = ?',
  ).get(yearId);
  if (!year) throw new ScheduleError('That school year no longer exists.');
  const marks = new Map(
    sql<{ day_date: string; kind: CalendarKind }>(
      db,
      'SELECT day_date, kind FROM calendar_day WHERE year_id = ?',
    )
      .all(yearId)
      .map(({ day_date, kind }) => [day_date, kind]),
  );
  return (date) => {
    if (date < year.start_date || date > year.end_date) return false;
    return hasSchool(date, marks.get(date));
  };
}

/** The calendar's mark decides. Without one there is school from Monday to Friday. */
export const hasSchool = (date: string, mark: CalendarKind | undefined): boolean =>
  mark ? mark === 'school' || mark === 'half-day' : ![0, 6].includes(weekdayOf(date));

/** The days that the year's dates go round, if it has any. A broken cycle is refused, not followed. */
export function cycleDefinition(db: Db, yearId: string): CycleDefinition | undefined {
  const stored = sql<{ id: string; kind: CycleDefinition['kind']; anchor_date: string | null }>(
    db,
    'SELECT id, kind, anchor_date FROM schedule_cycle WHERE year_id = ?',
  ).get(yearId);
  if (!stored) return undefined;
  const days = sql<CycleDay>(
    db,
    'SELECT id, label, ordinal FROM cycle_day WHERE cycle_id = ? ORDER BY ordinal',
  ).all(stored.id);
  const cycle = { kind: stored.kind, days, ...(stored.anchor_date && { anchorDate: stored.anchor_date }) };
  validateCycle(cycle);
  return cycle;
}
