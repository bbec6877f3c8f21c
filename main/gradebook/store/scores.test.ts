import { expect, it } from 'vitest';
import { closeYear, testGradebook } from '../testing';
import { listScores, type ScoreInput, setScore, setScores, toggleLate } from '.';

it('a cell keeps its late mark through corrections and loses it when blanked', () => {
  const { db, subjectId, studentIds, assign } = testGradebook();
  const cell = { assignmentId: assign('Quiz', 10), studentId: studentIds[0] };
  const stored = () => listScores(db, subjectId).map(({ earned, status, late }) => [earned, status, late]);

  setScore(db, { ...cell, earned: 1250 });
  expect(stored()).toEqual([[1250, null, 0]]);
  setScore(db, { ...cell, earned: 0, late: true });
  setScore(db, { ...cell, status: 'missing' });
  expect(stored()).toEqual([[null, 'missing', 1]]);
  toggleLate(db, cell.assignmentId, cell.studentId);
  expect(stored()).toEqual([[null, 'missing', 0]]);
  setScore(db, { ...cell, earned: null, status: null });
  expect(stored()).toEqual([]);
});

it('writes all cells of a request or none', () => {
  const { db, subjectId, studentIds, assign, score } = testGradebook();
  const quiz = assign('Quiz', 10);
  score(quiz, 9);
  const fill = (...last: Partial<ScoreInput>[]) =>
    [{ earned: 100 }, { status: null }, ...last].map(
      (cell, index): ScoreInput => ({ assignmentId: quiz, studentId: studentIds[index] as string, ...cell }),
    );
  const before = listScores(db, subjectId);
  expect(() => setScores(db, fill({ earned: 100, status: 'missing' }))).toThrow(
    'A cell holds either points or a status, not both.',
  );
  expect(() => setScores(db, fill({ earned: -1 }))).toThrow('A score cannot be negative.');
  expect(() => setScores(db, fill({ studentId: 'nobody', earned: 1 }))).toThrow();
  closeYear(db);
  expect(() => setScores(db, fill())).toThrow('school year is closed');
  expect(listScores(db, subjectId)).toEqual(before);
});
