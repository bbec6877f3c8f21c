import { randomUUID } from 'node:crypto';
import type { Prep } from '#shared/conferences/replies';
import { nowIso } from '#shared/time';
import { withChanges } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { requireRound } from './rounds';

type Row = Omit<Prep, 'includeSupportDetail'> & { includeSupportDetail: number };

/** Returns empty texts if the teacher has not prepared this conference yet. */
export function getPrep(db: Db, roundId: string, studentId: string): Prep {
  const canonical = resolveCanonical(db, studentId);
  const row = sql<Row>(
    db,
    `SELECT round_id AS roundId, student_id AS studentId, COALESCE(strengths, '') AS strengths,
            COALESCE(concerns, '') AS concerns, COALESCE(goals, '') AS goals,
            COALESCE(discussion_points, '') AS discussionPoints, include_support_detail AS includeSupportDetail
     FROM conference_prep WHERE round_id = ? AND student_id = ?`,
  ).get(roundId, canonical);
  if (row) return { ...row, includeSupportDetail: row.includeSupportDetail === 1 };
  const nothing = { strengths: '', concerns: '', goals: '', discussionPoints: '' };
  return { roundId, studentId: canonical, ...nothing, includeSupportDetail: false };
}

/** Absent fields stay as they are. */
export function savePrep(
  db: Db,
  { roundId, studentId, ...changes }: Pick<Prep, 'roundId' | 'studentId'> & Partial<Prep>,
): Prep {
  assertYearOpen(db, requireRound(db, roundId).yearId);
  const prep = withChanges(getPrep(db, roundId, studentId), changes);
  sql(
    db,
    `INSERT INTO conference_prep (id, round_id, student_id, strengths, concerns, goals, discussion_points,
                                  include_support_detail, created_at, updated_at)
     VALUES (:id, :roundId, :studentId, :strengths, :concerns, :goals, :discussionPoints,
             :includeSupportDetail, :now, :now)
     ON CONFLICT (round_id, student_id) DO UPDATE
     SET strengths = excluded.strengths, concerns = excluded.concerns, goals = excluded.goals,
         discussion_points = excluded.discussion_points, include_support_detail = excluded.include_support_detail,
         updated_at = excluded.updated_at`,
  ).run({
    ...prep,
    id: randomUUID(),
    includeSupportDetail: Number(prep.includeSupportDetail),
    now: nowIso(),
  });
  return getPrep(db, roundId, studentId);
}
