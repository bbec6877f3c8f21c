import { randomUUID } from 'node:crypto';
import { nowIso } from '#shared/time';
import { previousDate } from '#shared/week';
import { type Db, sql } from '../db/sql';
import type { Enrollment } from './enrollment';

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

export function hasRemovedHomeroom(db: Db, enrollment: Enrollment): boolean {
  const held = sql(db, `SELECT 1 FROM homeroom_designation WHERE ${IN_REMOVED_HOMEROOM}`);
  return held.get(enrollment) !== undefined;
}

function leaveRemovedHomerooms(db: Db, enrollment: Enrollment): void {
  sql(db, `DELETE FROM homeroom_designation WHERE ${IN_REMOVED_HOMEROOM} AND start_date >= :joinDate`).run(
    enrollment,
  );
  sql(
    db,
    `UPDATE homeroom_designation SET end_date = :lastDay, updated_at = :now WHERE ${IN_REMOVED_HOMEROOM}`,
  ).run({ ...enrollment, lastDay: previousDate(enrollment.joinDate), now: nowIso() });
}
