import { randomUUID } from 'node:crypto';
import { type CycleDefinition, MAX_CYCLE_DAYS } from '#shared/schedule/cycle';
import type { DayItem } from '#shared/schedule/day';
import type { CycleDayRow, YearCycle } from '#shared/schedule/replies';
import { daysBetween, nowIso } from '#shared/time';
import { SCHOOL_DAY_NAMES } from '#shared/week';
import { type Owned, ownedBy } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { ScheduleError } from './error';
import { SPECIAL_COLUMNS } from './items';
import { yearBounds } from './school-days';

/**
 * Reads and writes the cycle of a school year. When a cycle day is renamed or moved, its row and id stay: templates,
 * specials and pull-outs refer to that id.
 */

/** While cycle days are put in order, their temporary ordinals start here, above every final one. */
const PARKED = 10;

export function readCycle(db: Db, yearId: string): YearCycle | null {
  const cycle = sql<Omit<YearCycle, 'days'>>(
    db,
    'SELECT id, kind, anchor_date AS anchorDate FROM schedule_cycle WHERE year_id = ?',
  ).get(yearId);
  if (!cycle) return null;
  const days = sql<Omit<CycleDayRow, 'specials' | 'templateRetired'> & { active: 0 | 1 | null }>(
    db,
    `SELECT cycle_day.id, label, ordinal, day_template.id AS templateId, name AS templateName, active
     FROM cycle_day
       LEFT JOIN cycle_day_template ON cycle_day_id = cycle_day.id
       LEFT JOIN day_template ON day_template.id = template_id
     WHERE cycle_id = ? ORDER BY ordinal`,
  ).all(cycle.id);
  const specials = sql<Owned<DayItem>>(
    db,
    `SELECT cycle_day_id AS owner, ${SPECIAL_COLUMNS} FROM special_assignment
     WHERE cycle_day_id IN (SELECT id FROM cycle_day WHERE cycle_id = ?) ORDER BY start_time, rowid`,
  ).all(cycle.id);
  return {
    ...cycle,
    days: days.map(({ active, ...day }) => ({
      ...day,
      templateRetired: active === 0,
      specials: ownedBy(specials, day.id),
    })),
  };
}

interface NewCycle {
  kind: CycleDefinition['kind'];
  /** Only for a rotation: its first day. */
  anchorDate?: string | null;
  /** Only for a rotation: the names of its days. */
  labels?: string[];
}

export function createCycle(db: Db, yearId: string, { kind, ...rotation }: NewCycle): YearCycle {
  assertYearOpen(db, yearId);
  if (readCycle(db, yearId))
    throw new ScheduleError('This year already has a cycle. Edit it rather than adding another.');
  const rotates = kind === 'rotating';
  const labels = rotates ? (rotation.labels ?? ['A', 'B']).slice(0, MAX_CYCLE_DAYS) : SCHOOL_DAY_NAMES;
  if (labels.length < 2) throw new ScheduleError('A rotating cycle needs at least two days.');
  const anchorDate = rotates ? (rotation.anchorDate ?? null) : null;
  if (anchorDate) assertReachesYear(db, yearId, anchorDate);

  const cycleId = randomUUID();
  const now = nowIso();
  inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO schedule_cycle (id, year_id, kind, anchor_date, created_at, updated_at)
       VALUES (:cycleId, :yearId, :kind, :anchorDate, :now, :now)`,
    ).run({ cycleId, yearId, kind, anchorDate, now });
    const add = sql(
      db,
      `INSERT INTO cycle_day (id, cycle_id, label, ordinal, created_at, updated_at)
       VALUES (:id, :cycleId, :label, :ordinal, :now, :now)`,
    );
    for (const [place, label] of labels.entries())
      add.run({ id: randomUUID(), cycleId, label, ordinal: rotates ? place : place + 1, now });
  });
  return readCycle(db, yearId) as YearCycle;
}

/**
 * A school year can have only one cycle, and its first day cannot be changed later. So a mistake in that date would last
 * until summer.
 */
function assertReachesYear(db: Db, yearId: string, anchorDate: string): void {
  const year = yearBounds(db, yearId);
  if (!year || (anchorDate <= year.to && Math.abs(daysBetween(year.from, anchorDate)) <= 366)) return;
  throw new ScheduleError(
    `This school year runs from ${year.from} to ${year.to}, and its rotation cannot begin on ${anchorDate}. Check the date of its first day.`,
  );
}

export function renameCycleDay(db: Db, cycleDayId: string, label: string): void {
  if (!label.trim()) throw new ScheduleError('A cycle day needs a label.');
  sql(db, 'UPDATE cycle_day SET label = ?, updated_at = ? WHERE id = ?').run(
    label.trim(),
    nowIso(),
    cycleDayId,
  );
}

export function reorderCycleDays(db: Db, cycleId: string, orderedIds: readonly string[]): void {
  const days = sql<{ id: string; kind: CycleDefinition['kind'] }>(
    db,
    `SELECT cycle_day.id, kind FROM cycle_day JOIN schedule_cycle ON schedule_cycle.id = cycle_id WHERE cycle_id = ?`,
  ).all(cycleId);
  if (days.some(({ kind }) => kind === 'weekly'))
    throw new ScheduleError('A weekly cycle always runs from Monday to Friday.');
  if (orderedIds.length !== days.length || new Set(orderedIds).size !== days.length)
    throw new ScheduleError('A reorder must list every cycle day exactly once.');
  if (!orderedIds.every((id) => days.some((day) => day.id === id)))
    throw new ScheduleError('That cycle day is not in this cycle.');
  inTransaction(db, () => numberCycleDays(db, orderedIds));
}

/**
 * Numbers the days of a rotation. No two days may have the same ordinal, even for a moment, so all get a temporary one
 * first.
 */
export function numberCycleDays(db: Db, orderedIds: readonly string[]): void {
  const park = sql(db, 'UPDATE cycle_day SET ordinal = ? WHERE id = ?');
  for (const [place, id] of orderedIds.entries()) park.run(PARKED + place, id);
  const set = sql(db, 'UPDATE cycle_day SET ordinal = ?, updated_at = ? WHERE id = ?');
  for (const [place, id] of orderedIds.entries()) set.run(place, nowIso(), id);
}

/** A cycle day has at most one template of its own. This replaces the old one. */
export function setCycleDayTemplate(db: Db, cycleDayId: string, templateId: string): void {
  sql(
    db,
    `INSERT INTO cycle_day_template (cycle_day_id, template_id, created_at, updated_at)
     VALUES (:cycleDayId, :templateId, :now, :now)
     ON CONFLICT (cycle_day_id) DO UPDATE SET template_id = excluded.template_id, updated_at = excluded.updated_at`,
  ).run({ cycleDayId, templateId, now: nowIso() });
}
