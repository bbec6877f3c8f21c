import { randomUUID } from 'node:crypto';
import type { Student, StudentSection } from '../../shared/roster/replies';
import { nowIso, todayIso } from '../../shared/time';
import { previousDate } from '../../shared/week';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { aliasSetFor } from './aliases';
import { createStudent, type StudentDetails } from './records';

export interface Enrollment {
  studentId: string;
  sectionId: string;
  /** The school year of the class. */
  yearId: string;
  joinDate: string;
}

/** Puts a child into one more class; the classes they are in stay. */
export function enrollStudent(db: Db, enrollment: Enrollment): void {
  assertYearOpen(db, enrollment.yearId);
  inTransaction(db, () => {
    const enrollmentId = randomUUID();
    sql(
      db,
      `INSERT INTO enrollment (id, student_id, section_id, year_id, join_date, created_at, updated_at)
       VALUES (:enrollmentId, :studentId, :sectionId, :yearId, :joinDate, :now, :now)`,
    ).run({ ...enrollment, enrollmentId, now: nowIso() });
    designateHomeroom(db, enrollmentId, enrollment);
  });
}

/** A homeroom class takes a child's attendance from the join date on, unless another class already does. */
export function designateHomeroom(db: Db, enrollmentId: string, enrollment: Enrollment): void {
  const homeroom = sql(db, 'SELECT 1 FROM section WHERE id = ? AND is_homeroom = 1').get(
    enrollment.sectionId,
  );
  if (!homeroom) return;
  leaveRemovedHomerooms(db, enrollment);

  const covered = sql(
    db,
    `SELECT 1 FROM homeroom_designation
     WHERE student_id = :studentId AND year_id = :yearId
       AND start_date <= :joinDate AND (end_date IS NULL OR end_date >= :joinDate)`,
  ).get(enrollment);
  if (covered) return;
  sql(
    db,
    `INSERT INTO homeroom_designation (id, student_id, enrollment_id, section_id, year_id, start_date, created_at, updated_at)
     VALUES (:id, :studentId, :enrollmentId, :sectionId, :yearId, :joinDate, :now, :now)`,
  ).run({ ...enrollment, id: randomUUID(), enrollmentId, now: nowIso() });
}

/** No screen lists a removed class, so a homeroom left there keeps the child from ever being marked. */
const IN_REMOVED_HOMEROOM = `student_id = :studentId AND (end_date IS NULL OR end_date >= :joinDate)
  AND section_id IN (SELECT id FROM section WHERE voided_at IS NOT NULL)`;

export function hasRemovedHomeroom(db: Db, { studentId, joinDate }: Enrollment): boolean {
  const held = sql(db, `SELECT 1 FROM homeroom_designation WHERE ${IN_REMOVED_HOMEROOM}`);
  return held.get({ studentId, joinDate }) !== undefined;
}

function leaveRemovedHomerooms(db: Db, { studentId, joinDate }: Enrollment): void {
  sql(db, `DELETE FROM homeroom_designation WHERE ${IN_REMOVED_HOMEROOM} AND start_date >= :joinDate`).run({
    studentId,
    joinDate,
  });
  sql(
    db,
    `UPDATE homeroom_designation SET end_date = :lastDay, updated_at = :now WHERE ${IN_REMOVED_HOMEROOM}`,
  ).run({ studentId, joinDate, lastDay: previousDate(joinDate), now: nowIso() });
}

export type StudentToAdd = StudentDetails & { sectionId?: string; yearId?: string; joinDate?: string };

/** A new child, in the chosen class when there is one: both or neither. */
export function addStudent(db: Db, { sectionId, yearId, joinDate, ...details }: StudentToAdd): Student {
  return inTransaction(db, () => {
    const student = createStudent(db, details);
    if (sectionId && yearId)
      enrollStudent(db, { studentId: student.id, sectionId, yearId, joinDate: joinDate || todayIso() });
    return student;
  });
}

/** Each class once, whichever of the child's merged records was in it. */
export function studentSections(db: Db, studentId: string): StudentSection[] {
  return sql<StudentSection>(
    db,
    `SELECT section_id, section.name, enrollment.year_id, min(join_date) AS join_date,
            CASE WHEN count(leave_date) = count(*) THEN max(leave_date) END AS leave_date
     FROM enrollment JOIN section ON section.id = section_id
     WHERE student_id IN (SELECT value FROM json_each(?)) AND enrollment.voided_at IS NULL
     GROUP BY section_id, enrollment.year_id
     ORDER BY min(join_date), section.sort, section.name`,
  ).all(JSON.stringify(aliasSetFor(db, studentId)));
}
