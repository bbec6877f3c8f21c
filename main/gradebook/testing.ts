import { randomUUID } from 'node:crypto';
import type { ScoreStatus } from '#shared/grades/math';
import type { Db } from '../db/sql';
import { type Classroom, classroom, testDatabase } from '../db/testing';
import { createAssignment, ensureSubjectConfig, type NewAssignment, setScores } from './store';

export interface TestGradebook extends Classroom {
  db: Db;
  /** Adds an assignment that is worth so many points, and returns its id. */
  assign: (name: string, worth: number, more?: Partial<NewAssignment>) => string;
  /** Enters the scores of one assignment, in the order of `studentIds`. */
  score: (assignmentId: string, ...cells: (number | ScoreStatus | null)[]) => void;
  addPeriod: (label: string, start: string, end: string) => string;
}

/**
 * Returns a class with a subject that has the default grading setup: weighted, one category, shown as percent and letter.
 */
export function testGradebook(): TestGradebook {
  const db = testDatabase();
  const room = classroom(db);
  ensureSubjectConfig(db, room.subjectId);
  return {
    ...room,
    db,
    assign: (name, worth, more = {}) =>
      createAssignment(db, {
        subjectId: room.subjectId,
        gradingPeriodId: room.periodId,
        yearId: room.yearId,
        name,
        assignedDate: '2026-09-10',
        pointsPossible: worth * 100,
        ...more,
      }).id,
    score: (assignmentId, ...cells) =>
      setScores(
        db,
        cells.map((cell, index) => ({
          assignmentId,
          studentId: room.studentIds[index] as string,
          ...(typeof cell === 'number' ? { earned: cell * 100 } : { status: cell }),
        })),
      ),
    addPeriod: (label, start, end) => {
      const id = randomUUID();
      db.prepare(
        `INSERT INTO grading_period (id, year_id, label, sort, start_date, end_date, created_at, updated_at)
         VALUES (?, ?, ?, (SELECT max(sort) + 1 FROM grading_period), ?, ?, '2026-08-20T08:00:00', '2026-08-20T08:00:00')`,
      ).run(id, room.yearId, label, start, end);
      return id;
    },
  };
}

export function closeYear(db: Db): void {
  db.prepare("UPDATE school_year SET status = 'archived', closed_at = '2027-07-01T08:00:00'").run();
}

/** Adds a second record of a child that was merged into the first one, and returns its id. */
export function mergedRecordOf(db: Db, studentId: string): string {
  const id = randomUUID();
  const log = randomUUID();
  const now = '2026-10-01T08:00:00';
  db.prepare(
    `INSERT INTO student (id, first_name, last_name, active, created_at, updated_at) VALUES (?, 'Twin', '', 0, ?, ?)`,
  ).run(id, now, now);
  db.prepare(
    `INSERT INTO merge_log (id, survivor_id, merged_id, before_state_json, performed_at) VALUES (?, ?, ?, '{}', ?)`,
  ).run(log, studentId, id, now);
  db.prepare(
    'INSERT INTO student_alias (alias_id, canonical_id, merge_log_id, created_at) VALUES (?, ?, ?, ?)',
  ).run(id, studentId, log, now);
  return id;
}
