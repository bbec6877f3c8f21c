import type { PickRecord } from '#shared/groups/replies';
import { addDays } from '#shared/time';
import { type Db, sql } from '../db/sql';

/**
 * How often each child was called. One who was not in the hat has missed no turn: back in it, they start level with
 * whoever of the others was called least. Otherwise they would be called again and again until they had caught up.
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

/** In this class, in the last weeks up to a day. No start can bring back a turn that is older. */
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

/** One opening of the picker: how many days ago it was, who could be called, and what came of it. */
interface Round {
  ago: number;
  hat: string[];
  outcomes: PickedOrSkipped[];
}

/** How many days ago a child was called, or counts as called, the latest first. */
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
 * The turns that even the least called have, each as old as it is for the one who forgets it first. Were a start only a
 * number, all of it would be forgotten at once, and the child be called again and again after all.
 */
const fewest = (all: Turns[]): Turns =>
  (all[0] ?? [])
    .map((_, turn) => Math.max(...all.map((turns) => turns[turn] ?? NEVER)))
    .filter((ago) => ago < NEVER);

/** The child's own turns, or those of the start where there are more. */
const atLeast = (own: Turns, start: Turns): Turns =>
  (own.length > start.length ? own : start).map((_, turn) =>
    Math.min(own[turn] ?? NEVER, start[turn] ?? NEVER),
  );
