import type { AttendanceCountLine, BehaviorCounts, FollowUpItem } from '#shared/documents/print';
import type { Student } from '#shared/roster/replies';
import { todayIso } from '#shared/time';
import { studentSummary } from '../attendance';
import { behaviorTotals, studentTimeline } from '../behavior';
import { type Db, sql } from '../db/sql';
import { studentRecords } from '../roster';

/** Reads the facts that several documents about one child show. */

/** The only fields of a child's record that these documents may use. */
export type StudentIdentityRow = Pick<
  Student,
  'id' | 'first_name' | 'last_name' | 'preferred_name' | 'date_of_birth' | 'photo_blob_id'
>;

/** Returns the record with exactly this id, even if it was merged into another one. */
export const studentRow = (db: Db, studentId: string): StudentIdentityRow | undefined =>
  studentRecords(db, [studentId]).get(studentId);

/** Counts the days of one grading period. Without `gradingPeriodId`, counts the year so far. */
export function attendanceCounts(
  db: Db,
  studentId: string,
  yearId: string,
  gradingPeriodId?: string,
): AttendanceCountLine {
  const { ytd, ytdRate, byPeriod } = studentSummary(db, studentId, yearId);
  const { label, tally, rate } = byPeriod.find(({ periodId }) => periodId === gradingPeriodId) ?? {
    label: 'Year to date',
    tally: ytd,
    rate: ytdRate,
  };
  return {
    scope: label,
    taken: tally.takenDays,
    present: tally.presentDays,
    absent: tally.absentExcused + tally.absentUnexcused,
    tardy: tally.tardyExcused + tally.tardyUnexcused,
    rate,
  };
}

/**
 * Returns the follow-ups that are due today or later. Earlier ones are left out, because nothing records whether they were
 * done. The titles never say what a follow-up is about.
 */
export function openFollowUps(db: Db, studentIds: readonly string[], yearId: string): FollowUpItem[] {
  return sql<FollowUpItem>(
    db,
    `SELECT title, due FROM (
       SELECT 1 AS place, 'Behavior follow-up' AS title, follow_up_date AS due
       FROM behavior_entry_student JOIN behavior_entry AS entry ON entry.id = entry_id
       WHERE student_id IN (SELECT value FROM json_each(:ids)) AND year_id = :yearId AND voided_at IS NULL
       UNION ALL
       SELECT 2, 'Family contact follow-up', follow_up_date
       FROM contact_entry AS entry JOIN contact_call AS call ON call.id = call_id
       WHERE student_id IN (SELECT value FROM json_each(:ids)) AND year_id = :yearId AND entry.voided_at IS NULL
     ) WHERE due >= :today ORDER BY due, place`,
  ).all({ ids: JSON.stringify(studentIds), yearId, today: todayIso() });
}

/** Counts the behavior entries of the whole year, and returns nothing else about them. */
export function behaviorCounts(db: Db, studentId: string, yearId: string): BehaviorCounts {
  const { bySeverity: _, ...counts } = behaviorTotals(studentTimeline(db, studentId, yearId));
  return counts;
}
