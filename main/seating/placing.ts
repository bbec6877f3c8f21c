import { randomUUID } from 'node:crypto';
import type { Arranged, ChartRecord, ChartWithViolations } from '#shared/seating/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { constraintsFor, type RandomSource, systemRandom } from '../groups';
import { classListOn, namesInClass, resolveCanonical } from '../roster';
import { createChart, type NewChart, requireChart } from './charts';
import { diagnose } from './diagnosis';
import { SeatingStoreError, Unsatisfiable } from './error';
import { seatFactsFor } from './layouts';
import { needRules } from './needs';
import { keptRules } from './overrides';
import { keyOf, type Rules, violationsIn } from './rules';
import { arrangeSeats } from './solver';

/**
 * Assigns the seats of a chart. The teacher may break rules, and the reply says which ones. The automatic arrangement never
 * does: if the rules cannot all be met, it changes nothing.
 */

const rulesOf = (db: Db, sectionId: string): Rules => ({
  pairs: constraintsFor(db, sectionId),
  needs: needRules(db, sectionId),
});

export function withViolations(db: Db, chartId: string): ChartWithViolations {
  const chart = requireChart(db, chartId);
  const seating = new Map(chart.assignments.map(({ studentId, seatId }) => [studentId, seatId]));
  const kept = keptRules(db, chartId);
  const violations = violationsIn(
    seating,
    seatFactsFor(db, chart.layoutId),
    rulesOf(db, chart.sectionId),
    namesInClass(db, chart.sectionId, [...seating.keys()]),
  );
  return { chart, violations: violations.filter(({ rule }) => !kept.has(keyOf(rule))) };
}

interface BegunChart extends NewChart {
  /** An earlier chart with the same layout. Children who are still in the class get the seats that they have on it. */
  seatedAs?: string;
}

export function beginChart(db: Db, { seatedAs, ...chart }: BegunChart): ChartRecord {
  return inTransaction(db, () => {
    const { id: chartId, sectionId, layoutId, fromDate } = createChart(db, chart);
    if (seatedAs) {
      const earlier = requireChart(db, seatedAs);
      if (earlier.layoutId !== layoutId) throw elsewhere();
      const inClass = new Set(classListOn(db, sectionId, fromDate).map(({ id }) => id));
      for (const { pinned, ...place } of earlier.assignments)
        if (inClass.has(place.studentId)) seat(db, { chartId, ...place }, pinned);
    }
    return requireChart(db, chartId);
  });
}

interface Arrangement {
  chartId: string;
  /** The children who are in the class on this date are seated. If absent, the first day of the chart counts. */
  date?: string;
  keepPinned?: boolean;
}

/** A pinned child stays pinned. If `keepPinned` is false and the child gets another seat, the pin moves along. */
export function autoArrange(
  db: Db,
  { chartId, date, keepPinned = true }: Arrangement,
  rng: RandomSource = systemRandom,
): Arranged {
  const { sectionId, layoutId, fromDate, assignments } = requireChart(db, chartId);
  assertClassYearOpen(db, sectionId);
  const pins = new Map(
    assignments.filter(({ pinned }) => pinned).map(({ studentId, seatId }) => [studentId, seatId]),
  );
  const pinned = keepPinned ? pins : new Map<string, string>();
  const studentIds = classListOn(db, sectionId, date ?? fromDate).map(({ id }) => id);
  const request = {
    ...{ studentIds, pinned, ...rulesOf(db, sectionId) },
    seats: [...seatFactsFor(db, layoutId).values()],
  };
  const { ok, seating, unseated } = arrangeSeats(request, rng);
  if (!ok) {
    const nameOf = namesInClass(db, sectionId, [...studentIds, ...pinned.keys()]);
    throw new Unsatisfiable(diagnose(request, rng, nameOf));
  }

  inTransaction(db, () => {
    sql(db, 'DELETE FROM seat_assignment WHERE chart_id = ?').run(chartId);
    for (const [studentId, seatId] of seating) seat(db, { chartId, seatId, studentId }, pins.has(studentId));
  });
  return { chart: requireChart(db, chartId), unseated };
}

/** If the rules cannot be met, the new chart is not created either. */
export const beginArranged = (db: Db, chart: BegunChart, how: Omit<Arrangement, 'chartId'>): Arranged =>
  inTransaction(db, () => autoArrange(db, { ...how, chartId: beginChart(db, chart).id }));

interface Place {
  chartId: string;
  seatId: string;
  studentId: string;
}

function seat(db: Db, place: Place, pinned = false): void {
  sql(
    db,
    `INSERT INTO seat_assignment (id, chart_id, seat_id, student_id, pinned, created_at, updated_at)
     VALUES (:id, :chartId, :seatId, :studentId, :pinned, :now, :now)`,
  ).run({ ...place, id: randomUUID(), pinned: Number(pinned), now: nowIso() });
}

const elsewhere = () => new SeatingStoreError('That seat is not in the room of this chart.');

/** If another child has this seat, the two swap seats. If `studentId` had none, the other child ends up without a seat. */
export function assignSeat(db: Db, { chartId, seatId, ...given }: Place): ChartWithViolations {
  const { sectionId, layoutId, assignments } = requireChart(db, chartId);
  assertClassYearOpen(db, sectionId);
  if (!sql(db, 'SELECT 1 FROM seat WHERE id = ? AND layout_id = ?').get(seatId, layoutId)) throw elsewhere();
  const studentId = resolveCanonical(db, given.studentId);
  const occupant = assignments.find((each) => each.seatId === seatId && each.studentId !== studentId);
  const former = assignments.find((each) => each.studentId === studentId);
  inTransaction(db, () => {
    sql(db, 'DELETE FROM seat_assignment WHERE chart_id = ? AND (seat_id = ? OR student_id = ?)').run(
      chartId,
      seatId,
      studentId,
    );
    seat(db, { chartId, seatId, studentId });
    if (occupant && former) seat(db, { chartId, seatId: former.seatId, studentId: occupant.studentId });
  });
  return withViolations(db, chartId);
}

export function unassignSeat(db: Db, chartId: string, studentId: string): ChartWithViolations {
  sql(db, 'DELETE FROM seat_assignment WHERE chart_id = ? AND student_id = ?').run(
    chartId,
    resolveCanonical(db, studentId),
  );
  return withViolations(db, chartId);
}

export function setPinned(db: Db, chartId: string, studentId: string, pinned: boolean): void {
  sql(db, 'UPDATE seat_assignment SET pinned = ?, updated_at = ? WHERE chart_id = ? AND student_id = ?').run(
    Number(pinned),
    nowIso(),
    chartId,
    resolveCanonical(db, studentId),
  );
}
