import { randomUUID } from 'node:crypto';
import { type Db, inTransaction, sql } from '../main/db/sql';
import { createSection, createYear, listPeriods, listSubjects } from '../main/db/year';
import { buildGrid } from '../main/gradebook/compute';
import {
  createAssignment,
  createCategory,
  ensureSubjectConfig,
  type ScoreInput,
  setScores,
} from '../main/gradebook/store';
import { addStudent } from '../main/roster/enrollment';
import { withDatabase } from './database';
import { type Figure, median } from './figure';

const CHILDREN = 35;
const ASSIGNMENTS = 60;
const ROUNDS = 101;

function fullGradebook(db: Db) {
  const { id: yearId } = createYear(db, { label: '2026–27', startDate: '2026-09-01', endDate: '2027-06-30' });
  const section = createSection(db, { yearId, name: 'Room 12', gradeLevel: '4', isHomeroom: true });
  const subjectId = listSubjects(db, section.id)[0]?.id ?? '';
  ensureSubjectConfig(db, subjectId);
  const categories = ['Homework', 'Quizzes', 'Tests'].map(
    (name) => createCategory(db, subjectId, { name, weight: 3000, dropLowest: 1 }).id,
  );
  const studentIds = Array.from(
    { length: CHILDREN },
    (_, child) =>
      addStudent(db, {
        first_name: `Child ${child}`,
        last_name: 'Bench',
        sectionId: section.id,
        yearId,
        joinDate: '2026-09-01',
      }).id,
  );
  // Fills all grading periods of the year, as in June.
  const columns = listPeriods(db, yearId).map(({ id: gradingPeriodId }) => ({
    gradingPeriodId,
    assignmentIds: Array.from(
      { length: ASSIGNMENTS },
      (_, work) =>
        createAssignment(db, {
          subjectId,
          gradingPeriodId,
          yearId,
          name: `Work ${work}`,
          categoryId: categories[work % 3] as string,
          assignedDate: '2026-09-10',
          pointsPossible: 1000,
        }).id,
    ),
  }));
  const cells = (assignmentIds: string[], from: number): ScoreInput[] =>
    assignmentIds.flatMap((assignmentId, work) =>
      studentIds.map((studentId, child) => ({
        assignmentId,
        studentId,
        earned: (from + work * 37 + child * 11) % 1000,
      })),
    );
  for (const { assignmentIds } of columns) setScores(db, cells(assignmentIds, 0));
  const [{ gradingPeriodId, assignmentIds }] = columns as [(typeof columns)[0]];
  return {
    subjectId,
    sectionId: section.id,
    gradingPeriodId,
    cellsFrom: (from: number) => cells(assignmentIds, from),
  };
}

/** The yardstick: reads the same rows as the grid, and does nothing with them. */
function readBare(db: Db, subjectId: string, sectionId: string, gradingPeriodId: string) {
  sql(db, 'SELECT mode, missing_counts_as_zero FROM subject_grade_config WHERE subject_id = ?').get(
    subjectId,
  );
  sql(db, 'SELECT id, name, weight, drop_lowest FROM grade_category WHERE subject_id = ? ORDER BY sort').all(
    subjectId,
  );
  sql(
    db,
    `SELECT band.label, band.min_percent, band.points FROM display_scale JOIN scale_band band ON band.scale_id = display_scale.id
     WHERE subject_id = ? ORDER BY band.sort`,
  ).all(subjectId);
  sql(
    db,
    `SELECT id, first_name, last_name, preferred_name FROM student
     WHERE id IN (SELECT student_id FROM enrollment WHERE section_id = ?) ORDER BY last_name, first_name`,
  ).all(sectionId);
  sql(
    db,
    `SELECT id, subject_id, category_id, grading_period_id, name, assigned_date, due_date, points_possible, description, sort
     FROM assignment WHERE subject_id = ? AND grading_period_id = ? ORDER BY sort`,
  ).all(subjectId, gradingPeriodId);
  sql(
    db,
    `SELECT score.assignment_id, score.student_id, score.earned, score.status, score.late
     FROM assignment JOIN score ON score.assignment_id = assignment.id
     WHERE subject_id = ? AND grading_period_id = ?`,
  ).all(subjectId, gradingPeriodId);
}

function writeBare(db: Db, cells: ScoreInput[]) {
  const now = '2026-10-01T08:00:00';
  const upsert = sql(
    db,
    `INSERT INTO score (id, assignment_id, student_id, earned, status, late, created_at, updated_at)
     VALUES (?, ?, ?, ?, ?, 0, ?, ?)
     ON CONFLICT (assignment_id, student_id) DO UPDATE
     SET earned = excluded.earned, status = excluded.status, updated_at = excluded.updated_at`,
  );
  inTransaction(db, () => {
    for (const cell of cells) {
      upsert.run(randomUUID(), cell.assignmentId, cell.studentId, cell.earned, null, now, now);
    }
  });
}

export default function gradebook(): Figure[] {
  return withDatabase((db) => {
    const { subjectId, sectionId, gradingPeriodId, cellsFrom } = fullGradebook(db);
    let from = 0;
    const nextCells = () => {
      from += 1;
      return cellsFrom(from);
    };
    return [
      {
        what: `Read a grid of ${CHILDREN} × ${ASSIGNMENTS}`,
        value: median(ROUNDS, () => buildGrid(db, subjectId, gradingPeriodId)),
        yardstick: {
          what: 'the same rows, bare',
          value: median(ROUNDS, () => readBare(db, subjectId, sectionId, gradingPeriodId)),
        },
      },
      {
        what: 'Write every cell of it',
        value: median(ROUNDS, () => setScores(db, nextCells())),
        yardstick: { what: 'bare statements', value: median(ROUNDS, () => writeBare(db, nextCells())) },
      },
    ];
  });
}
