import type { PickRecord } from '#shared/groups/replies';
import { addDays } from '#shared/time';
import { type Db, sql } from '../db/sql';

/**
 * Counts how often each child was called on. A child who is new, or could not be called on for a while, starts with as many
 * turns as the least called of the others. Otherwise the picker would draw that child again and again until the numbers were
 * equal.
 */

export const PICK_LOOKBACK_DAYS = 30;

type PickedOrSkipped = Pick<PickRecord, 'studentId' | 'outcome'>;

/** How often each child was picked. Skips never count. */
export function countPicks(outcomes: readonly PickedOrSkipped[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { studentId, outcome } of outcomes)
    if (outcome === 'picked') counts.set(studentId, (counts.get(studentId) ?? 0) + 1);
  return counts;
}

/**
 * Returns how many turns each child had in the `PICK_LOOKBACK_DAYS` days up to `date`. Older turns never count, not even for
 * the number with which a child starts.
 */
export function recentPickCounts(db: Db, sectionId: string, date: string): Map<string, number> {
  const rounds = sql<{ ago: number; hat: string; outcomes: string }>(
    db,
    `SELECT julianday(:date) - julianday(session_date) AS ago,
            (SELECT json_group_array(student_id) FROM picker_session_participant
             WHERE session_id = session.id) AS hat,
            (SELECT json_group_array(json_object('studentId', student_id, 'outcome', outcome)) FROM picker_pick
             WHERE session_id = session.id) AS outcomes
     FROM picker_session AS session WHERE section_id = :sectionId AND session_date BETWEEN :from AND :date
     ORDER BY session_date, created_at, rowid`,
  )
    .all({ sectionId, date, from: addDays(date, -PICK_LOOKBACK_DAYS) })
    .map((round) => ({ ...round, hat: JSON.parse(round.hat), outcomes: JSON.parse(round.outcomes) }));
  return new Map([...turnsAfter(rounds)].map(([studentId, turns]) => [studentId, turns.length]));
}

/** A picker session: how many days ago it was, who could be called on, and the outcome of each draw. */
interface Round {
  ago: number;
  hat: string[];
  outcomes: PickedOrSkipped[];
}

/** How many days ago each turn of a child was, the latest first. Includes the turns with which the child started. */
type Turns = number[];

function turnsAfter(rounds: readonly Round[]): Map<string, Turns> {
  const turns = new Map<string, Turns>();
  const turnsOf = (studentId: string) => turns.get(studentId) ?? [];
  let before = new Set<string>();
  for (const { ago, hat, outcomes } of rounds) {
    if (hat.length === 0) continue;
    const start = fewest(hat.filter((id) => before.has(id)).map(turnsOf));
    for (const id of hat) if (!before.has(id)) turns.set(id, atLeast(turnsOf(id), start));
    for (const [id, times] of countPicks(outcomes))
      turns.set(id, [...Array<number>(times).fill(ago), ...turnsOf(id)]);
    before = new Set(hat);
  }
  return turns;
}

const NEVER = Number.POSITIVE_INFINITY;

/**
 * Returns the turns with which a child starts: as many as the least called of these children has. The first is as old as the
 * oldest first turn in the lists, the second as the oldest second turn, and so on.
 */
const fewest = (all: Turns[]): Turns =>
  (all[0] ?? [])
    .map((_, turn) => Math.max(...all.map((turns) => turns[turn] ?? NEVER)))
    .filter((ago) => ago < NEVER);

/**
 * Joins a child's own turns with those that `fewest` returns. The result is as long as the longer list. Where both lists
 * have a turn, the later one counts.
 */
const atLeast = (own: Turns, start: Turns): Turns =>
  (own.length > start.length ? own : start).map((_, turn) =>
    Math.min(own[turn] ?? NEVER, start[turn] ?? NEVER),
  );
