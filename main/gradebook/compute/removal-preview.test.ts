import { expect, it } from 'vitest';
import { listCategories, updateCategory, updateSubjectConfig, voidAssignment } from '../store';
import { closeYear, testGradebook } from '../testing';
import { buildGrid } from './grid';
import { previewVoidAssignment } from './removal-preview';

it('shows whose grade changes when the dropped score moves, and changes nothing', () => {
  const { db, subjectId, periodId, studentIds, assign, score } = testGradebook();
  const [category] = listCategories(db, subjectId);
  updateCategory(db, category?.id ?? '', { dropLowest: 1 });
  const [first, second, third] = [assign('One', 10), assign('Two', 10), assign('Three', 10)];
  score(first, 6, 8);
  score(second, 9, 8);
  score(third, 'missing', 8);
  const before = buildGrid(db, subjectId, periodId);

  expect(previewVoidAssignment(db, third)).toEqual({
    assignmentId: third,
    assignmentName: 'Three',
    countedRemoved: 2,
    notCounted: { excused: 0, notAssessed: 0, missingExcluded: 0 },
    changes: [
      { studentId: studentIds[0], studentName: 'Ana Alvarez', before: '75.0% (C)', after: '90.0% (A)' },
    ],
    studentsChecked: 4,
  });
  expect(buildGrid(db, subjectId, periodId)).toEqual(before);
});

it('counts apart what does not count', () => {
  const { db, subjectId, assign, score } = testGradebook();
  updateSubjectConfig(db, subjectId, { missingCountsAsZero: false });
  const quiz = assign('Quiz', 10);
  score(quiz, 'missing', 'excused', 'not-assessed', 5);
  expect(previewVoidAssignment(db, quiz)).toMatchObject({
    countedRemoved: 1,
    notCounted: { excused: 1, notAssessed: 1, missingExcluded: 1 },
    changes: [{ studentName: 'Dev Desai', before: '50.0% (F)', after: 'no grade' }],
  });
});

it('refuses what the removal itself would refuse', () => {
  const { db, assign } = testGradebook();
  const [gone, kept] = [assign('Gone', 10), assign('Kept', 10)];
  voidAssignment(db, gone, 'Set by mistake');
  expect(() => previewVoidAssignment(db, gone)).toThrow('That assignment has already been removed.');
  closeYear(db);
  expect(() => previewVoidAssignment(db, kept)).toThrow('school year is closed');
});
