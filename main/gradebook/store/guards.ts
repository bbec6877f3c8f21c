import { type Db, sql } from '../../db/sql';
import { assertYearOpen } from '../../db/year';

/**
 * Refuses to change a year that is not open (rule G11 in `shared/grades/math.ts`). Accepts an unknown id, because the write
 * that follows changes nothing then.
 */
function assertOwnYearOpen(db: Db, yearOf: string, id: string): void {
  const owner = sql<{ year_id: string }>(db, yearOf).get(id);
  if (owner) assertYearOpen(db, owner.year_id);
}

export function assertSubjectYearOpen(db: Db, subjectId: string): void {
  const yearOf = `SELECT section.year_id FROM subject JOIN section ON section.id = subject.section_id
                  WHERE subject.id = ?`;
  assertOwnYearOpen(db, yearOf, subjectId);
}

export function assertAssignmentYearOpen(db: Db, assignmentId: string): void {
  assertOwnYearOpen(db, 'SELECT year_id FROM assignment WHERE id = ?', assignmentId);
}

export function assertCategoryYearOpen(db: Db, categoryId: string): void {
  const yearOf = `SELECT section.year_id FROM grade_category
                  JOIN subject ON subject.id = grade_category.subject_id
                  JOIN section ON section.id = subject.section_id
                  WHERE grade_category.id = ?`;
  assertOwnYearOpen(db, yearOf, categoryId);
}
