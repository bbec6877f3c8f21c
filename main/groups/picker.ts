import { randomUUID } from 'node:crypto';
import type { PickOutcome } from '#shared/groups/kinds';
import type { PickDraw, PickerSessionRecord, PickerSessionSummary, PickRecord } from '#shared/groups/replies';
import { nowIso, nowTime, todayIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen, assertYearOpen } from '../db/year';
import { outNowIdsFor } from '../pullout';
import { resolveCanonical } from '../roster';
import { type ColdCallFreeRange, coldCallFreeRanges, isColdCallFree } from './cold-call';
import { GroupsError } from './error';
import { type RandomSource, systemRandom, weightedPick } from './random';
import { enrolledOn, presentOn } from './roster';
import { recentPickCounts } from './turns';

/**
 * The fair picker decides whom the teacher calls on next: a random one of the children who were called on least often
 * lately.
 */

interface Class {
  enrolled: string[];
  present: string[];
  /** Children who are in a pull-out when the session starts. */
  outNow?: string[];
  coldCallFree: readonly ColdCallFreeRange[];
  date: string;
}

/** Returns the children who can be called on, in the order of the class list. */
export function eligibleStudents({ enrolled, present, outNow = [], coldCallFree, date }: Class): string[] {
  const here = new Set(present);
  const out = new Set(outNow);
  return enrolled.filter((id) => here.has(id) && !out.has(id) && !isColdCallFree(coldCallFree, id, date));
}

interface Opening {
  yearId: string;
  sectionId: string;
  date: string;
  time?: string | null;
}

/** Stores who can be called on. The list stays the same for the whole session, even if a child is marked absent later. */
export function startPickerSession(db: Db, { yearId, sectionId, date, time }: Opening): PickerSessionRecord {
  assertYearOpen(db, yearId);
  // The time for which pull-outs are looked up. If `time` is absent, that is now, but only for a session of today. Otherwise
  // it is null, and pull-outs do not count.
  const moment = time ?? (date === todayIso() ? nowTime() : null);
  const eligible = eligibleStudents({
    enrolled: enrolledOn(db, sectionId, date),
    present: presentOn(db, sectionId, date),
    outNow: moment === null ? [] : outNowIdsFor(db, yearId, date, moment),
    coldCallFree: coldCallFreeRanges(db, sectionId),
    date,
  });

  const sessionId = randomUUID();
  inTransaction(db, () => {
    sql(
      db,
      'INSERT INTO picker_session (id, year_id, section_id, session_date, created_at) VALUES (?, ?, ?, ?, ?)',
    ).run(sessionId, yearId, sectionId, date, nowIso());
    for (const id of eligible)
      sql(db, 'INSERT INTO picker_session_participant (id, session_id, student_id) VALUES (?, ?, ?)').run(
        randomUUID(),
        sessionId,
        id,
      );
  });
  return requireSession(db, sessionId);
}

export function readPickerSession(db: Db, sessionId: string): PickerSessionRecord | null {
  const session = sql<Pick<PickerSessionRecord, 'id' | 'sectionId' | 'date'>>(
    db,
    'SELECT id, section_id AS sectionId, session_date AS date FROM picker_session WHERE id = ?',
  ).get(sessionId);
  if (!session) return null;
  const participants = sql<{ id: string }>(
    db,
    `SELECT student.id FROM picker_session_participant JOIN student ON student.id = student_id
     WHERE session_id = ? ORDER BY last_name, first_name, student.id`,
  ).all(sessionId);
  const picks = sql<PickRecord>(
    db,
    'SELECT id, student_id AS studentId, outcome, sort FROM picker_pick WHERE session_id = ? ORDER BY sort',
  ).all(sessionId);
  return { ...session, participants: participants.map(({ id }) => id), picks };
}

function requireSession(db: Db, sessionId: string): PickerSessionRecord {
  const session = readPickerSession(db, sessionId);
  if (!session) throw new GroupsError('That picker session no longer exists.');
  return session;
}

/** Returns 1 for each child who was picked least often, and 0 for all others. */
export function pickWeights(eligible: string[], recentPicks: ReadonlyMap<string, number>): number[] {
  const counts = eligible.map((id) => recentPicks.get(id) ?? 0);
  const fewest = Math.min(...counts);
  return counts.map((count) => (count === fewest ? 1 : 0));
}

/** Draws one of the children who were picked least often. `studentId` is null if there is nobody to pick. */
export function pickOne(
  eligible: string[],
  recentPicks: ReadonlyMap<string, number>,
  rng: RandomSource,
): Pick<PickDraw, 'studentId' | 'weights'> {
  const weights = pickWeights(eligible, recentPicks);
  return { studentId: weightedPick(eligible, weights, rng) ?? null, weights };
}

/** Draws a child and records nothing. `recordPick` does that, once the teacher has said whether the child answered. */
export function drawNext(db: Db, sessionId: string, rng: RandomSource = systemRandom): PickDraw {
  const { sectionId, date, participants: eligible, picks } = requireSession(db, sessionId);
  const counts = recentPickCounts(db, sectionId, date);
  // A child who was skipped just now is drawn again only if nobody else can be called on.
  const last = picks.at(-1);
  if (last?.outcome === 'skipped') counts.set(last.studentId, Number.POSITIVE_INFINITY);
  return { ...pickOne(eligible, counts, rng), eligible };
}

interface Outcome {
  sessionId: string;
  studentId: string;
  outcome: PickOutcome;
}

export function recordPick(db: Db, { sessionId, studentId, outcome }: Outcome): PickRecord {
  const { sectionId, participants, picks } = requireSession(db, sessionId);
  assertClassYearOpen(db, sectionId);
  const child = resolveCanonical(db, studentId);
  if (!participants.includes(child))
    throw new GroupsError('That student was not eligible when this session started.');

  const pick = {
    id: randomUUID(),
    studentId: child,
    outcome,
    sort: (picks.at(-1)?.sort ?? -1) + 1,
  };
  sql(
    db,
    `INSERT INTO picker_pick (id, session_id, student_id, outcome, sort, created_at)
     VALUES (:id, :sessionId, :studentId, :outcome, :sort, :now)`,
  ).run({ ...pick, sessionId, now: nowIso() });
  return pick;
}

/** Sorted by date, the latest session first. */
export function listPickerSessions(
  db: Db,
  sectionId: string,
  { limit = 30 }: { limit?: number } = {},
): PickerSessionSummary[] {
  return sql<PickerSessionSummary>(
    db,
    `SELECT id, session_date AS date,
            (SELECT count(*) FROM picker_session_participant WHERE session_id = session.id) AS participantCount,
            (SELECT count(*) FROM picker_pick WHERE session_id = session.id AND outcome = 'picked') AS pickCount
     FROM picker_session AS session WHERE section_id = ?
     ORDER BY session_date DESC, created_at DESC, rowid DESC LIMIT ?`,
  ).all(sectionId, limit);
}
