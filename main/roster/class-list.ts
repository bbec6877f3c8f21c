import { listNumbers } from '#shared/roster/list-number';
import { goesBy, type StudentName } from '#shared/roster/names';
import type { RosterRow } from '#shared/roster/replies';
import { addDays, todayIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { WORST_FIRST } from './health';
import { STUDENT_COLUMNS } from './records';

/*
 * Who is in a class, asked in two ways. A merged child can hold two enrolments in one class, so both lists
 * look for an enrolment instead of joining it: one row per child.
 */

export interface ListedStudent extends StudentName {
  id: string;
  school_id: string | null;
}

const LIST_ORDER = 'ORDER BY last_name, first_name, id';

/** Those on file who meet a condition, in the order of every class list. */
export function listStudents(db: Db, condition: string, values: object): ListedStudent[] {
  return sql<ListedStudent>(
    db,
    `SELECT id, first_name, last_name, preferred_name, school_id FROM student
     WHERE voided_at IS NULL AND ${condition} ${LIST_ORDER}`,
  ).all(values);
}

const ON_THE_ROLL = `id IN (SELECT student_id FROM enrollment
  WHERE section_id = :sectionId AND voided_at IS NULL AND leave_date IS NULL)`;

/** Everybody whom the class holds, also who joins later: what the Roster and the gradebook show. */
export const classRoll = (db: Db, sectionId: string): ListedStudent[] =>
  listStudents(db, ON_THE_ROLL, { sectionId });

/** The class as it was on a date: what every dated screen and document reads. */
export const classListOn = (db: Db, sectionId: string, date: string): ListedStudent[] =>
  listStudents(
    db,
    `id IN (SELECT student_id FROM enrollment
            WHERE section_id = :sectionId AND voided_at IS NULL
              AND join_date <= :date AND (leave_date IS NULL OR leave_date >= :date))`,
    { sectionId, date },
  );

/**
 * Which of two Emmas: the place on the class list of that day of each child whose name another one there has as well.
 * Papers for the first day are printed in August, when nobody is in the class yet.
 */
export function listNumbersOn(db: Db, sectionId: string, date: string): (studentId: string) => number | null {
  const year = sql<{ start: string }>(
    db,
    'SELECT start_date AS start FROM school_year WHERE id = (SELECT year_id FROM section WHERE id = ?)',
  ).get(sectionId);
  const children = classListOn(db, sectionId, year && year.start > date ? year.start : date);
  const numbers = listNumbers(children.map(goesBy));
  const numberOf = new Map(children.map(({ id }, place) => [id, numbers[place]]));
  return (studentId) => numberOf.get(studentId) ?? null;
}

/** The roll as the Roster screen shows it, in one query. */
export function sectionRoster(db: Db, sectionId: string, today = todayIso()): RosterRow[] {
  const rows = sql<Omit<RosterRow, 'birthday_this_week'>>(
    db,
    `SELECT ${STUDENT_COLUMNS},
            (SELECT severity FROM health_flag
             WHERE student_id = student.id AND health_flag.voided_at IS NULL
             ORDER BY ${WORST_FIRST} LIMIT 1) AS health_severity
     FROM student WHERE voided_at IS NULL AND ${ON_THE_ROLL} ${LIST_ORDER}`,
  ).all({ sectionId });
  return rows.map((row) => ({
    ...row,
    birthday_this_week: isBirthdayThisWeek(row.date_of_birth, today) ? 1 : 0,
  }));
}

/** Today or one of the next six days, whatever the year of birth. */
export function isBirthdayThisWeek(dateOfBirth: string | null, today: string): boolean {
  const monthAndDay = /^\d{4}(-\d{2}-\d{2})$/.exec(dateOfBirth ?? '')?.[1];
  if (!monthAndDay) return false;
  return [0, 1, 2, 3, 4, 5, 6].some((days) => addDays(today, days).endsWith(monthAndDay));
}
