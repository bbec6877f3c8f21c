import { randomUUID } from 'node:crypto';
import type { Arranged, ChartWithViolations } from '#shared/seating/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { constraintsFor, type RandomSource, systemRandom } from '../groups';
import { classListOn, goesByNames, resolveCanonical } from '../roster';
import { requireChart } from './charts';
import { diagnose } from './diagnosis';
import { SeatingStoreError, Unsatisfiable } from './error';
import { seatFactsFor } from './layouts';
import { needRules } from './needs';
import { keptRules } from './overrides';
import { keyOf, type Rules, violationsIn } from './rules';
import { arrangeSeats } from './solver';

/**
 * Puts children on the seats of a chart. By hand everything goes, and the answer says what it breaks; the program
 * itself breaks no rule, and rather changes nothing.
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
    goesByNames(db, [...seating.keys()]),
  );
  return { chart, violations: violations.filter(({ rule }) => !kept.has(keyOf(rule))) };
}

interface Arrangement {
  chartId: string;
  /** Whose class list is seated; the first day of the chart when absent. */
  date?: string;
  keepPinned?: boolean;
}

/** A pin belongs to the child: one who is moved is pinned where they land. */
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

  // The rules outlive a child's time in the class. A seat kept free for one who has left would be none for the others.
  const isHere = (studentId: string) => studentIds.includes(studentId) || pinned.has(studentId);
  const { pairs, needs } = rulesOf(db, sectionId);
  const request = {
    ...{ studentIds, pinned },
    seats: [...seatFactsFor(db, layoutId).values()],
    pairs: pairs.filter(({ a, b }) => isHere(a) && isHere(b)),
    needs: needs.filter(({ studentId }) => isHere(studentId)),
  };
  const { ok, seating, unseated } = arrangeSeats(request, rng);
  if (!ok) {
    const nameOf = goesByNames(db, [...studentIds, ...pinned.keys()]);
    throw new Unsatisfiable(diagnose(request, rng, nameOf));
  }

  inTransaction(db, () => {
    sql(db, 'DELETE FROM seat_assignment WHERE chart_id = ?').run(chartId);
    for (const [studentId, seatId] of seating) seat(db, { chartId, seatId, studentId }, pins.has(studentId));
  });
  return { chart: requireChart(db, chartId), unseated };
}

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

/** Whoever sits there goes to the seat that the child leaves, if there is one. */
export function assignSeat(db: Db, { chartId, seatId, ...given }: Place): ChartWithViolations {
  const { sectionId, layoutId, assignments } = requireChart(db, chartId);
  assertClassYearOpen(db, sectionId);
  if (!sql(db, 'SELECT 1 FROM seat WHERE id = ? AND layout_id = ?').get(seatId, layoutId))
    throw new SeatingStoreError('That seat is not in the room of this chart.');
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
