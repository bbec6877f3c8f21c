import type { CaseloadEntry } from '#shared/support/replies';
import { effectiveAccommodations, nextReviewOf, sortByNextReview } from '#shared/support/rules';
import { todayIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { namesInYear } from '../roster';
import { accommodationsOf } from './accommodations';
import { designationsOf } from './designations';

/**
 * Returns the children of that year's classes who have a designation, sorted by name. The designation can be from an earlier
 * year, since a plan goes on. Each child comes once. `classes` names the classes that the child is in today, or else the
 * latest one.
 */
function designatedChildren(db: Db, yearId: string, today: string) {
  return sql<{ id: string; classes: string }>(
    db,
    `WITH enrolled AS (
       SELECT student_id, section_id, join_date, leave_date FROM enrollment
       WHERE year_id = :yearId AND voided_at IS NULL)
     SELECT id, COALESCE(
              (SELECT group_concat(name, ', ' ORDER BY is_homeroom DESC, name) FROM section
               WHERE voided_at IS NULL
                 AND id IN (SELECT section_id FROM enrolled
                            WHERE student_id = student.id AND join_date <= :today
                              AND (leave_date IS NULL OR leave_date >= :today))),
              (SELECT name FROM enrolled JOIN section ON section.id = section_id
               WHERE student_id = student.id ORDER BY join_date DESC LIMIT 1)) AS classes
     FROM student
     WHERE voided_at IS NULL AND EXISTS (SELECT 1 FROM enrolled WHERE student_id = student.id)
       AND id IN (SELECT student_id FROM support_designation WHERE voided_at IS NULL)
     ORDER BY last_name, first_name, id`,
  ).all({ yearId, today });
}

/** Returns every child with a support plan, from all classes, the soonest review first. */
export function caseload(db: Db, yearId: string, today = todayIso()): CaseloadEntry[] {
  const children = designatedChildren(db, yearId, today);
  const ids = children.map(({ id }) => id);
  const designationsFor = designationsOf(db, ids);
  const accommodationsFor = accommodationsOf(db, ids);
  const nameOf = namesInYear(db, yearId, ids);
  return sortByNextReview(
    children.map((child) => {
      const designations = designationsFor(child.id);
      return {
        studentId: child.id,
        name: nameOf(child.id),
        sectionName: child.classes,
        designations,
        accommodationCount: effectiveAccommodations(accommodationsFor(child.id), today).length,
        nextReview: nextReviewOf(designations),
      };
    }),
  );
}
