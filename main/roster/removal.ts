/*
 * Removes children from the roster by marking their record, shows what stays behind, lists the
 * removed ones and brings them back. Removal sets `voided_at`, `void_reason` and `active = 0`
 * together; the lists select by these columns, and a return resets all three. Enrollments are not
 * touched by the removal, so the lists can still find a class for the child. A return checks
 * everything first and then writes the record, a note, the enrollment and the homeroom in one
 * transaction.
 */
import type { FormerStudent, RemovalCounts } from '#shared/roster/replies';
import { nowIso, todayIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { aliasSetFor, resolveCanonical } from './aliases';
import { enrollStudent, leaveFormerClass } from './enrollment';
import { RosterError } from './error';
import { replaceHomeroom, resumeHomeroom } from './homeroom';
import { addNote } from './notes';

/** An SQL condition that leaves out the rows of removed children. The query needs a column `student_id`. */
export const STILL_HERE =
  'EXISTS (SELECT 1 FROM student WHERE student.id = student_id AND voided_at IS NULL)';

/** Takes the child off every class list. The record stays, with everything that is filed under it. */
export function voidStudent(db: Db, studentId: string, reason: string): void {
  // A reason of nothing but spaces is refused as well, before anything is written.
  if (!reason.trim()) throw new RosterError('Removing a student needs a reason.');
  sql(
    db,
    `UPDATE student SET voided_at = :now, void_reason = :reason, active = 0, updated_at = :now
     WHERE id = :studentId`,
  ).run({ now: nowIso(), reason: reason.trim(), studentId: resolveCanonical(db, studentId) });
}

/** Counts what stays on the record of a child who is taken off the class list. */
export function removalPreview(db: Db, studentId: string, yearId?: string): RemovalCounts {
  // The ids from `aliasSetFor` travel as one JSON array, which `json_each` turns into rows,
  // because a single parameter cannot hold a list. Without a year, `:yearId` is null, the
  // comparison is never true and `averagesChanging` is 0. A score of 0 counts, but one with
  // `earned` NULL does not. If two of the ids have a score for the same assignment, `scores` rises
  // by 2 and `averagesChanging` by 1.
  return sql<RemovalCounts>(
    db,
    `WITH child AS (SELECT value FROM json_each(:ids)),
          filed AS (SELECT attachment_id FROM attachment_link WHERE scope = 'student' AND student_id IN child)
     SELECT
       (SELECT count(*) FROM score WHERE student_id IN child AND earned IS NOT NULL) AS scores,
       (SELECT count(DISTINCT assignment.id)
        FROM score JOIN assignment ON assignment.id = assignment_id
          JOIN subject ON subject.id = subject_id JOIN section ON section.id = section_id
        WHERE student_id IN child AND earned IS NOT NULL AND assignment.voided_at IS NULL
          AND section.year_id = :yearId) AS averagesChanging,
       (SELECT count(*) FROM attendance_day WHERE student_id IN child) AS attendanceDays,
       (SELECT count(DISTINCT entry_id) FROM behavior_entry_student WHERE student_id IN child) AS behaviorEntries,
       (SELECT count(*) FROM health_flag WHERE student_id IN child AND voided_at IS NULL) AS healthFlags,
       (SELECT count(*) FROM student_note WHERE student_id IN child AND voided_at IS NULL) AS notes,
       (SELECT count(*) FROM attachment WHERE id IN filed AND voided_at IS NULL) AS files,
       (SELECT count(*) FROM attachment
        WHERE id IN filed AND voided_at IS NOT NULL AND destroyed_at IS NULL) AS removedFilesKept,
       (SELECT count(*) FROM adult WHERE student_id IN child) AS adults,
       (SELECT count(*) FROM support_designation WHERE student_id IN child AND voided_at IS NULL) AS designations,
       (SELECT count(*) FROM accommodation WHERE student_id IN child AND voided_at IS NULL) AS accommodations,
       (SELECT count(*) FROM family_note WHERE student_id IN child AND voided_at IS NULL) AS familyNotes,
       (SELECT count(*) FROM contact_entry WHERE student_id IN child AND voided_at IS NULL) AS contactEntries`,
  ).get({ ids: JSON.stringify(aliasSetFor(db, studentId)), yearId: yearId || null }) as RemovalCounts;
}

/**
 * Inserted into the queries as text. It contains no placeholder, so the one `?` of the class
 * condition remains the only parameter.
 */
const OPEN_YEARS = `(SELECT id FROM school_year WHERE voided_at IS NULL AND status = 'active')`;

/**
 * Lists the removed children of the year's classes, and those whose classes were all in closed or removed years, since no
 * other list shows them. Each child is listed once, with a class that still exists if there is one.
 */
export function listFormerStudents(db: Db, yearId: string): FormerStudent[] {
  // The outer parentheses are needed because the condition is appended after an AND and contains
  // an OR. For example, a child whose only enrollment is in a closed year appears for whichever
  // `yearId` is asked for, while a child with an enrollment in another open year appears only for
  // years that had a class of theirs.
  return formerStudents(
    db,
    `(section.year_id = ? OR NOT EXISTS
       (SELECT 1 FROM enrollment AS held
        WHERE held.student_id = student.id AND held.voided_at IS NULL AND held.year_id IN ${OPEN_YEARS}))`,
    yearId,
  );
}

/**
 * Repeated enrollments in this one class still give the child only one entry.
 */
export function listRemovedStudents(db: Db, sectionId: string): FormerStudent[] {
  return formerStudents(db, 'section.id = ?', sectionId);
}

/** Removed students always have `active = 0`. The query tests that, too: the index on `active` finds them quickly. */
function formerStudents(db: Db, inClass: string, id: string): FormerStudent[] {
  // The join gives one row for each enrollment. The first four sort keys keep the rows of a child
  // next to each other, with the id separating children of the same name. The remaining keys put
  // the preferred class first: not yet left, then still existing in an open year, then the current
  // homeroom, then the latest joined. A true condition is 1 in SQLite, so DESC puts it on top.
  const enrolled = sql<Omit<FormerStudent, 'section_live'> & { section_live: 0 | 1 }>(
    db,
    `SELECT student.id, first_name, last_name, preferred_name, student.voided_at, student.void_reason,
            section.id AS section_id, section.name AS section_name, section.year_id,
            section.voided_at IS NULL AND section.year_id IN ${OPEN_YEARS} AS section_live
     FROM student JOIN enrollment ON student_id = student.id JOIN section ON section.id = section_id
     WHERE student.active = 0 AND student.voided_at IS NOT NULL AND enrollment.voided_at IS NULL AND ${inClass}
     ORDER BY student.voided_at DESC, last_name, first_name, student.id,
              leave_date IS NULL DESC, section_live DESC,
              section.id IN (SELECT section_id FROM homeroom_designation
                             WHERE student_id = student.id AND end_date IS NULL) DESC,
              join_date DESC, enrollment.rowid DESC`,
  ).all(id);
  // Keeps the first row of each run of equal ids, so the rows A1, A2, B1 become A1, B1. This
  // depends on the order of the query. For the first row there is no previous one, and the
  // comparison with undefined keeps it.
  return enrolled
    .filter((student, i) => student.id !== enrolled[i - 1]?.id)
    .map((student) => ({ ...student, section_live: student.section_live === 1 }));
}

/**
 * `yearId` is the year under which the note and the enrollment are filed. The class has a year of
 * its own, which is checked separately.
 */
export interface Return {
  studentId: string;
  sectionId: string;
  yearId: string;
  reason: string;
}

/** Puts a removed child back on the roster, into a class that still exists. */
export function restoreStudent(db: Db, { sectionId, yearId, reason, ...who }: Return): void {
  if (!reason.trim()) throw new RosterError('Bringing a student back needs a reason.');
  assertYearOpen(db, yearId);
  // From here on the resolved id is used, for the reads as well as for all the writes.
  const studentId = resolveCanonical(db, who.studentId);
  const student = sql<{ voided_at: string | null; void_reason: string | null }>(
    db,
    'SELECT voided_at, void_reason FROM student WHERE id = ?',
  ).get(studentId);
  if (!student) throw new RosterError('That student no longer exists.');
  if (!student.voided_at) throw new RosterError('That student is already on the roster.');
  const section = sql<{ name: string; year_id: string; voided_at: string | null }>(
    db,
    'SELECT name, year_id, voided_at FROM section WHERE id = ?',
  ).get(sectionId);
  if (!section) throw new RosterError('That class is no longer here.');
  if (section.voided_at)
    throw new RosterError(
      `${section.name} has been removed, so nobody can be brought back into it. Choose a class that is still here.`,
    );
  // The year of the class may differ from `yearId`, so both have to be open.
  assertYearOpen(db, section.year_id);
  // The first ten characters of an ISO timestamp are its date: 2031-03-04T09:30:00Z gives
  // 2031-03-04. The later steps need this day, and the update below clears the column.
  const removedOn = student.voided_at.slice(0, 10);

  // One transaction, so that a failure in a later step does not leave a child active without a
  // class or a note.
  inTransaction(db, () => {
    sql(
      db,
      `UPDATE student SET voided_at = NULL, void_reason = NULL, active = 1, updated_at = :now
       WHERE id = :studentId`,
    ).run({ now: nowIso(), studentId });
    // Taken from the row read earlier, since the update has just set the column to NULL. The note
    // is what keeps the old reason readable.
    const removal = student.void_reason || 'no reason recorded';
    addNote(db, {
      studentId,
      yearId,
      kind: 'private',
      body: `Removed from the roster (${removal}); brought back: ${reason.trim()}.`,
      hasUnresolvedMention: false,
    });

    // Shared by all the steps below, so they agree on the child, the class and the day of the
    // return.
    const back = { studentId, sectionId, yearId, joinDate: todayIso() };
    leaveFormerClass(db, back, removedOn);
    resumeHomeroom(db, back, removedOn);
    // Asked only after the former class has been dealt with, because the answer depends on the
    // enrollments as they are now. An open enrollment in the chosen class is kept, and a second
    // one is not added.
    const stillIn = sql(
      db,
      `SELECT 1 FROM enrollment
       WHERE student_id = :studentId AND section_id = :sectionId AND voided_at IS NULL AND leave_date IS NULL`,
    ).get(back);
    if (!stillIn) enrollStudent(db, back);
    // Comes last, when the child has an open enrollment in the chosen class, whether kept or new.
    replaceHomeroom(db, back);
  });
}
