import { randomUUID } from 'node:crypto';
import { weekIndex } from '#shared/groups/jobs';
import type { ClassJob, JobAssignment } from '#shared/groups/replies';
import { addDays, nowIso, todayIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen, assertYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { GroupsError } from './error';
import { enrolledOn } from './roster';

/** The jobs of a class, and which child holds each job in a week. */

export const DEFAULT_JOBS = [
  'Line leader',
  'Door holder',
  'Librarian',
  'Materials monitor',
  'Board cleaner',
  'Plant carer',
  'Messenger',
  'Tech helper',
];

/**
 * In week 3, the first job goes to `studentIds[3]`, the second job to the next child, and so on, from the end of the list
 * back to its start. So each job moves on by one child every week.
 */
export function assignJobsForWeek(
  jobIds: string[],
  studentIds: string[],
  week: number,
): { jobId: string; studentId: string }[] {
  const children = studentIds.length;
  const first = ((week % children) + children) % children;
  return jobIds
    .slice(0, children)
    .map((jobId, index) => ({ jobId, studentId: studentIds[(first + index) % children] as string }));
}

/** Returns the jobs that the rotation gives one child, from `fromWeek` to `toWeek`. */
export function jobHistoryFor(
  jobIds: string[],
  studentIds: string[],
  { fromWeek, toWeek }: { fromWeek: number; toWeek: number },
  studentId: string,
): { week: number; jobId: string }[] {
  const weeks = Array.from({ length: Math.max(0, toWeek - fromWeek + 1) }, (_, index) => fromWeek + index);
  return weeks.flatMap((week) =>
    assignJobsForWeek(jobIds, studentIds, week)
      .filter((dealt) => dealt.studentId === studentId)
      .map(({ jobId }) => ({ week, jobId })),
  );
}

export function listJobs(db: Db, sectionId: string, includeRetired = false): ClassJob[] {
  return sql<Omit<ClassJob, 'active'> & { active: 0 | 1 }>(
    db,
    `SELECT id, section_id AS sectionId, name, sort, active FROM class_job
     WHERE section_id = ? ORDER BY sort, name`,
  )
    .all(sectionId)
    .map((job) => ({ ...job, active: job.active === 1 }))
    .filter(({ active }) => active || includeRetired);
}

/** Adds the default jobs that the class never had, and returns their number. So a retired job does not come back. */
export function seedDefaultJobs(db: Db, sectionId: string): number {
  assertClassYearOpen(db, sectionId);
  const held = new Set(listJobs(db, sectionId, true).map(({ name }) => name));
  const missing = [...DEFAULT_JOBS.entries()].filter(([, name]) => !held.has(name));
  inTransaction(db, () => {
    for (const [sort, name] of missing) insertJob(db, { sectionId, name, sort });
  });
  return missing.length;
}

export function createJob(db: Db, sectionId: string, name: string): ClassJob {
  assertClassYearOpen(db, sectionId);
  const jobs = listJobs(db, sectionId, true);
  const sort = Math.max(-1, ...jobs.map((job) => job.sort)) + 1;
  return insertJob(db, { sectionId, name: freeName(jobs, name), sort });
}

function insertJob(db: Db, job: Pick<ClassJob, 'sectionId' | 'name' | 'sort'>): ClassJob {
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO class_job (id, section_id, name, sort, created_at, updated_at)
     VALUES (:id, :sectionId, :name, :sort, :now, :now)`,
  ).run({ ...job, id, now: nowIso() });
  return { id, ...job, active: true };
}

/** Renames or retires a job. A retired job disappears from the list, but past weeks still show it by its name. */
export function updateJob(db: Db, jobId: string, changes: { name?: string; active?: boolean }): void {
  const of = sql<{ sectionId: string }>(db, 'SELECT section_id AS sectionId FROM class_job WHERE id = ?').get(
    jobId,
  );
  if (!of) throw new GroupsError('That job no longer exists.');
  assertClassYearOpen(db, of.sectionId);
  const others = listJobs(db, of.sectionId, true).filter(({ id }) => id !== jobId);
  sql(
    db,
    `UPDATE class_job SET name = COALESCE(:name, name), active = COALESCE(:active, active), updated_at = :now
     WHERE id = :jobId`,
  ).run({
    jobId,
    name: changes.name === undefined ? null : freeName(others, changes.name),
    active: changes.active === undefined ? null : Number(changes.active),
    now: nowIso(),
  });
}

/** Returns the trimmed name. Throws if the class has, or had, another job of that name. */
function freeName(jobs: ClassJob[], typed: string): string {
  const name = typed.trim();
  if (!name) throw new GroupsError('A job needs a name.');
  const namesake = jobs.find((job) => job.name === name);
  if (!namesake) return name;
  throw new GroupsError(
    namesake.active
      ? `This class already has a job called “${name}”.`
      : `This class had a job called “${name}”, and its past weeks keep that name. Give the new one another.`,
  );
}

export function currentWeek(db: Db, yearId: string, date: string): number {
  const year = sql<{ start: string }>(db, 'SELECT start_date AS start FROM school_year WHERE id = ?').get(
    yearId,
  );
  if (!year) throw new GroupsError('That school year no longer exists.');
  return weekIndex(year.start, date);
}

interface WeekToFill {
  yearId: string;
  sectionId: string;
  week: number;
  /** The rotation is for the children who are enrolled on this date. */
  date: string;
}

/**
 * Hands out the jobs that nobody holds in that week. A child who holds a job keeps it. But if that child has left the class,
 * the job goes to one who is still there and has none.
 */
export function assignWeek(db: Db, { yearId, sectionId, week, date }: WeekToFill): JobAssignment[] {
  assertYearOpen(db, yearId);
  // Sorted by id and not by name, since a changed name would reorder the rotation.
  const studentIds = enrolledOn(db, sectionId, date).sort();
  const jobIds = listJobs(db, sectionId).map(({ id }) => id);
  inTransaction(db, () => {
    for (const pair of assignJobsForWeek(jobIds, studentIds, week))
      sql(db, `${INSERT_ASSIGNMENT} ON CONFLICT (job_id, week_index) DO NOTHING`).run(
        assignment({ ...pair, sectionId, week, mode: 'rotate' }),
      );
    const held = weekAssignments(db, sectionId, week);
    const givenBack = jobIds
      .slice(0, studentIds.length)
      .filter((id) => !held.some(({ jobId }) => jobId === id));
    const there = enrolledOn(db, sectionId, handOnDay(db, sectionId, week) ?? date);
    const idle = studentIds.filter(
      (id) => there.includes(id) && !held.some(({ studentId }) => studentId === id),
    );
    for (const pair of assignJobsForWeek(givenBack, idle, week))
      handOver(db, { ...pair, sectionId, week, mode: 'rotate' });
  });
  return weekAssignments(db, sectionId, week);
}

export function setJobAssignment(
  db: Db,
  chosen: Pick<JobAssignment, 'jobId' | 'studentId' | 'week'> & { sectionId: string },
): void {
  assertClassYearOpen(db, chosen.sectionId);
  handOver(db, { ...chosen, studentId: resolveCanonical(db, chosen.studentId), mode: 'manual' });
}

type NewAssignment = Pick<JobAssignment, 'jobId' | 'studentId' | 'week' | 'mode'> & { sectionId: string };

/** Gives the job to this child, even if another child has it in that week. */
function handOver(db: Db, given: NewAssignment): void {
  sql(
    db,
    `${INSERT_ASSIGNMENT} ON CONFLICT (job_id, week_index)
       DO UPDATE SET student_id = excluded.student_id, mode = excluded.mode, updated_at = excluded.updated_at`,
  ).run(assignment(given));
}

const INSERT_ASSIGNMENT = `INSERT INTO job_assignment
    (id, job_id, student_id, section_id, week_index, mode, created_at, updated_at)
  VALUES (:id, :jobId, :studentId, :sectionId, :week, :mode, :now, :now)`;

const assignment = (given: NewAssignment) => ({ ...given, id: randomUUID(), now: nowIso() });

const ASSIGNMENTS = `SELECT held.id, job_id AS jobId, name AS jobName, student_id AS studentId, week_index AS week, mode
  FROM job_assignment AS held JOIN class_job ON class_job.id = job_id
  WHERE held.section_id = :sectionId`;

/**
 * Children who left the class before the returned date no longer hold their jobs of that week. Null for a past week, whose
 * jobs stay with the children who held them.
 */
function handOnDay(db: Db, sectionId: string, week: number, day = todayIso()): string | null {
  const year = sql<{ start: string }>(
    db,
    'SELECT start_date AS start FROM school_year WHERE id = (SELECT year_id FROM section WHERE id = ?)',
  ).get(sectionId);
  if (!year) return null;
  const weekOfDay = weekIndex(year.start, day);
  if (week < weekOfDay) return null;
  return week > weekOfDay ? addDays(year.start, 7 * week) : day;
}

/**
 * Sorted in the order of the jobs. Includes retired jobs. Leaves out children who have left the class by `day`, except in
 * past weeks.
 */
export function weekAssignments(db: Db, sectionId: string, week: number, day = todayIso()): JobAssignment[] {
  return sql<JobAssignment>(
    db,
    `${ASSIGNMENTS} AND week_index = :week AND (:since IS NULL OR student_id IN (
       SELECT student.id FROM student JOIN enrollment ON student_id = student.id
       WHERE section_id = :sectionId AND student.voided_at IS NULL AND enrollment.voided_at IS NULL
         AND (leave_date IS NULL OR leave_date >= :since)))
     ORDER BY sort, name`,
  ).all({ sectionId, week, since: handOnDay(db, sectionId, week, day) });
}

/** Returns the jobs that one child has held, the latest week first. */
export function jobHistory(
  db: Db,
  sectionId: string,
  studentId: string,
  range?: { fromWeek: number; toWeek: number },
): JobAssignment[] {
  return sql<JobAssignment>(
    db,
    `${ASSIGNMENTS} AND student_id = :studentId
       AND (:fromWeek IS NULL OR week_index BETWEEN :fromWeek AND :toWeek)
     ORDER BY week_index DESC, sort, name`,
  ).all({
    sectionId,
    studentId: resolveCanonical(db, studentId),
    fromWeek: range?.fromWeek ?? null,
    toWeek: range?.toWeek ?? null,
  });
}
