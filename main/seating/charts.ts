import { randomUUID } from 'node:crypto';
import type {
  ChartDraft,
  ChartHistoryEntry,
  ChartRecord,
  LayoutRetirePreview,
  SeatHistoryEntry,
} from '#shared/seating/replies';
import { addDays, nowIso, todayIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen, assertYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { SeatingStoreError } from './error';

/**
 * Stores who sits where, and since when. A new chart is a draft. Once it is applied, it is valid from its first day on, and
 * the chart before it ends. So the seating of any day can be looked up.
 */

type ChartRow = Omit<ChartRecord, 'assignments'>;

const CHART = `SELECT id, section_id AS sectionId, layout_id AS layoutId, name, from_date AS fromDate,
    until_date AS untilDate, applied_at AS appliedAt FROM seating_chart`;

export function readChart(db: Db, chartId: string): ChartRecord | null {
  return withAssignments(db, sql<ChartRow>(db, `${CHART} WHERE id = ?`).get(chartId));
}

function withAssignments(db: Db, chart: ChartRow | undefined): ChartRecord | null {
  if (!chart) return null;
  const assignments = sql<{ seatId: string; studentId: string; pinned: 0 | 1 }>(
    db,
    'SELECT seat_id AS seatId, student_id AS studentId, pinned FROM seat_assignment WHERE chart_id = ?',
  ).all(chart.id);
  return { ...chart, assignments: assignments.map((each) => ({ ...each, pinned: each.pinned === 1 })) };
}

export function requireChart(db: Db, chartId: string): ChartRecord {
  const chart = readChart(db, chartId);
  if (!chart) throw new SeatingStoreError('That chart no longer exists.');
  return chart;
}

const HOLDS =
  'section_id = :sectionId AND from_date <= :date AND (until_date IS NULL OR until_date >= :date)';
const SOMEBODY_SITS = 'EXISTS (SELECT 1 FROM seat_assignment WHERE chart_id = seating_chart.id)';

/**
 * Returns the chart for a date. A draft counts as well, because the substitute may get it. But as long as no child has a
 * seat on it, any other chart for that date comes first.
 */
export function chartOn(db: Db, sectionId: string, date: string): ChartRecord | null {
  const chart = sql<ChartRow>(
    db,
    `${CHART} WHERE ${HOLDS}
     ORDER BY applied_at IS NULL AND NOT ${SOMEBODY_SITS}, from_date DESC, applied_at DESC, rowid DESC LIMIT 1`,
  ).get({ sectionId, date });
  return withAssignments(db, chart);
}

/** Returns the charts for a date that are not applied yet, the newest first. Empty ones are left out. */
export function draftsOn(db: Db, sectionId: string, date: string): ChartDraft[] {
  return sql<ChartDraft>(
    db,
    `SELECT id, layout_id AS layoutId FROM seating_chart
     WHERE ${HOLDS} AND applied_at IS NULL AND ${SOMEBODY_SITS}
     ORDER BY from_date DESC, rowid DESC`,
  ).all({ sectionId, date });
}

export interface NewChart {
  yearId: string;
  sectionId: string;
  layoutId: string;
  name?: string;
  date?: string;
}

export function createChart(db: Db, { name, date = todayIso(), ...chart }: NewChart): ChartRecord {
  assertYearOpen(db, chart.yearId);
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO seating_chart (id, year_id, section_id, layout_id, name, from_date, created_at, updated_at)
     VALUES (:id, :yearId, :sectionId, :layoutId, :name, :date, :now, :now)`,
  ).run({ ...chart, id, name: name || null, date, now: nowIso() });
  return requireChart(db, id);
}

/**
 * Makes a chart valid from `date` on. If a later chart has been applied already, that one stays, and this one ends the day
 * before it.
 */
export function applyChart(db: Db, chartId: string, date = todayIso()): ChartRecord {
  const { sectionId } = requireChart(db, chartId);
  assertClassYearOpen(db, sectionId);
  const given = { chartId, sectionId, date, dayBefore: addDays(date, -1), now: nowIso() };
  inTransaction(db, () => {
    // A chart that began on the same day ends on that day, not on the day before.
    sql(
      db,
      `UPDATE seating_chart SET until_date = iif(from_date < :date, :dayBefore, :date), updated_at = :now
       WHERE section_id = :sectionId AND id <> :chartId AND until_date IS NULL AND from_date <= :date`,
    ).run(given);
    const next = sql<{ date: string | null }>(
      db,
      `SELECT min(from_date) AS date FROM seating_chart
       WHERE section_id = :sectionId AND id <> :chartId AND applied_at IS NOT NULL AND from_date > :date`,
    ).get(given);
    sql(
      db,
      `UPDATE seating_chart SET from_date = :date, until_date = :until, applied_at = :now, updated_at = :now
       WHERE id = :chartId`,
    ).run({ ...given, until: next?.date ? addDays(next.date, -1) : null });
  });
  return requireChart(db, chartId);
}

/** Lists only applied charts, the newest first. */
export function listCharts(db: Db, sectionId: string, limit = 50): ChartHistoryEntry[] {
  return sql<ChartHistoryEntry>(
    db,
    `SELECT chart.id, chart.name, layout_id AS layoutId, layout.name AS layoutName, from_date AS fromDate,
            until_date AS untilDate,
            (SELECT count(*) FROM seat_assignment WHERE chart_id = chart.id) AS seated
     FROM seating_chart AS chart JOIN seating_layout AS layout ON layout.id = layout_id
     WHERE chart.section_id = ? AND applied_at IS NOT NULL
     ORDER BY from_date DESC, chart.created_at DESC, chart.rowid DESC LIMIT ?`,
  ).all(sectionId, limit);
}

export function appliedChartsOn(db: Db, layoutId: string): LayoutRetirePreview['charts'] {
  return sql<LayoutRetirePreview['charts'][number]>(
    db,
    `SELECT name, from_date AS fromDate, until_date AS untilDate FROM seating_chart
     WHERE layout_id = ? AND applied_at IS NOT NULL ORDER BY from_date DESC, rowid DESC`,
  ).all(layoutId);
}

/** Lists the seats that a child has had on applied charts, the latest first. */
export function seatHistoryFor(db: Db, sectionId: string, studentId: string): SeatHistoryEntry[] {
  return sql<SeatHistoryEntry>(
    db,
    `SELECT chart.id AS chartId, from_date AS fromDate, until_date AS untilDate,
            coalesce(nullif(label, ''), 'row ' || (row + 1) || ', seat ' || (col + 1)) AS seatLabel
     FROM seat_assignment JOIN seating_chart AS chart ON chart.id = chart_id JOIN seat ON seat.id = seat_id
     WHERE section_id = ? AND student_id = ? AND applied_at IS NOT NULL
     ORDER BY from_date DESC, chart.rowid DESC`,
  ).all(sectionId, resolveCanonical(db, studentId));
}
