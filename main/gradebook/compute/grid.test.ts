import { randomUUID } from 'node:crypto';
import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import type { ScoreStatus } from '#shared/grades/math';
import { gradeByHand, gradebooks } from '#shared/grades/testing';
import { parseHundredths } from '#shared/grades/units';
import { inTransaction } from '../../db/sql';
import { createAssignment, createCategory, ensureSubjectConfig, type ScoreInput, setScores } from '../store';
import { mergedRecordOf, testGradebook } from '../testing';
import { buildGrid } from './grid';
import { studentPeriodGrade } from './student-grade';

describe('the grid', () => {
  it('shows every child the grade that their typed scores give when worked out another way', () => {
    const { db, sectionId, periodId, yearId, studentIds } = testGradebook();
    const openSubject = () => {
      const subjectId = randomUUID();
      db.prepare(
        `INSERT INTO subject (id, section_id, name, created_at, updated_at) VALUES (?, ?, ?, '', '')`,
      ).run(subjectId, sectionId, subjectId);
      ensureSubjectConfig(db, subjectId);
      db.prepare('DELETE FROM grade_category WHERE subject_id = ?').run(subjectId);
      return subjectId;
    };

    fc.assert(
      fc.property(gradebooks, (book) => {
        const subjectId = inTransaction(db, () => {
          const subject = openSubject();
          const categoryIds = new Map(
            book.config.categories.map(({ id, ...category }) => [
              id,
              createCategory(db, subject, category).id,
            ]),
          );
          // The assignments are created while the subject is not weighted. A weighted subject would give each of them a
          // category.
          const setMode = db.prepare(
            'UPDATE subject_grade_config SET mode = ?, missing_counts_as_zero = ? WHERE subject_id = ?',
          );
          setMode.run('total-points', 1, subject);
          const columns = book.assignments.map(({ id, categoryId, worth }) => {
            const category = categoryIds.get(categoryId ?? '');
            return createAssignment(db, {
              subjectId: subject,
              gradingPeriodId: periodId,
              yearId,
              name: id,
              assignedDate: '2026-09-10',
              pointsPossible: parseHundredths(worth),
              ...(category ? { categoryId: category } : {}),
            }).id;
          });
          setMode.run(book.config.mode, Number(book.config.missingCountsAsZero), subject);
          const cells = book.students.flatMap((row, student) =>
            row.map(
              (cell, column): ScoreInput => ({
                assignmentId: columns[column] as string,
                studentId: studentIds[student] as string,
                ...(cell && /\d/.test(cell)
                  ? { earned: parseHundredths(cell) }
                  : { status: cell as ScoreStatus | null }),
              }),
            ),
          );
          setScores(db, cells);
          return subject;
        });

        const { studentGrades } = buildGrid(db, subjectId, periodId);
        const shown = studentGrades.map(({ rendered }) =>
          rendered.blank ? 'no grade' : `${rendered.percentText} ${rendered.label}`,
        );
        const byHand = studentIds.map((_, index) => gradeByHand(book, book.students[index] ?? []));
        expect(shown).toEqual(byHand);
      }),
      { numRuns: 300 },
    );
  });

  it('holds one cell per stored score and the statistics of each column', () => {
    const { db, subjectId, periodId, studentIds, assign, score } = testGradebook();
    const quiz = assign('Quiz', 10);
    score(quiz, 9, 'missing', null, 'excused');
    const grid = buildGrid(db, subjectId, periodId);
    expect(grid.students.map((student) => student.last_name)).toEqual(['Alvarez', 'Brooks', 'Chen', 'Desai']);
    expect(Object.keys(grid.students[0] ?? {})).toEqual(['id', 'first_name', 'last_name', 'preferred_name']);
    expect(grid.cells).toEqual([
      { studentId: studentIds[0], assignmentId: quiz, earned: 900, status: null, late: false },
      { studentId: studentIds[1], assignmentId: quiz, earned: null, status: 'missing', late: false },
      { studentId: studentIds[3], assignmentId: quiz, earned: null, status: 'excused', late: false },
    ]);
    expect(grid.assignmentStats).toMatchObject([
      { assignmentId: quiz, averagePercent: 4500, missingCount: 1 },
    ]);
    // The grid is sent to the page, so nothing may get lost when it is serialized.
    expect(JSON.parse(JSON.stringify(grid))).toEqual(grid);
  });

  it('reads what was scored under a merged record, and prefers the surviving one', () => {
    const { db, subjectId, periodId, studentIds, assign, score } = testGradebook();
    const [quiz, test] = [assign('Quiz', 10), assign('Test', 10)];
    const [ana] = studentIds;
    const twin = mergedRecordOf(db, ana);
    score(quiz, 9);
    setScores(db, [
      { assignmentId: quiz, studentId: twin, earned: 100 },
      { assignmentId: test, studentId: twin, earned: 700 },
    ]);
    const { cells, studentGrades } = buildGrid(db, subjectId, periodId);
    expect(cells.map((cell) => [cell.studentId, cell.earned])).toEqual([
      [ana, 900],
      [ana, 700],
    ]);
    expect(studentGrades[0]?.rendered.percentText).toBe('80.0');
    expect(studentPeriodGrade(db, subjectId, twin, periodId).rendered.percentText).toBe('80.0');
  });
});
