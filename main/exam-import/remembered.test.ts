import { beforeEach, expect, test } from 'vitest';
import { readResults } from '../../sample/exam-results';
import { listAssignments, listCategories, setScore, voidAssignment } from '../gradebook/store';
import { type TestGradebook, testGradebook } from '../gradebook/testing';
import { mergeStudents } from '../roster/merge';
import { applyImport } from './import';
import { listRemembered, retireMatch } from './remembered';

let book: TestGradebook;

/**
 * Imports Ana and Benny with the class Math, and Benny also with Art. Then makes two things look older: Ana's match, from
 * before names were stored, and the class Art, from an earlier year.
 */
beforeEach(() => {
  book = testGradebook();
  const { db, studentIds, sectionId, subjectId } = book;
  const [ana, benny] = studentIds;
  const categoryId = listCategories(db, subjectId)[0]?.id ?? null;
  const ben = { id: 's-2', name: 'Ben' };
  const file = readResults([
    {
      id: 'c-1',
      name: 'Math 4',
      students: [{ id: 's-1', name: 'Ana A.' }, ben],
      exams: [{ id: 'e-1', title: 'Quiz', results: ['38', '20'] }],
    },
    { id: 'c-2', name: 'Art', students: [ben], exams: [{ id: 'e-2', title: 'Colours', results: ['9'] }] },
  ]);
  const answers = {
    classes: ['c-1', 'c-2'].map((examClassId) => ({ examClassId, sectionId })),
    students: [
      { examClassId: 'c-1', examStudentId: 's-1', studentId: ana },
      { examClassId: 'c-1', examStudentId: 's-2', studentId: benny },
      { examClassId: 'c-2', examStudentId: 's-2', studentId: benny },
    ],
    exams: ['e-1', 'e-2'].map((examId) => ({ examId, subjectId, categoryId })),
    useFile: [],
  };
  applyImport(db, file, answers, '');
  db.exec(`
    UPDATE exam_student_link SET file_name = NULL WHERE exam_student_id = 's-1';
    DELETE FROM exam_class_link WHERE exam_class_id = 'c-2';
    DELETE FROM exam_class_newest WHERE exam_class_id = 'c-2';
  `);
});

const classNamed = (name: string | null) => {
  const found = listRemembered(book.db).classes.find((own) => own.name === name);
  if (!found) throw new Error('no such class');
  return found;
};
const place = { assignmentName: 'Quiz', className: 'Room 12', subjectName: 'Math', periodLabel: 'Q1' };

test('lists who everybody is and where they still hold what came in', () => {
  const { db, studentIds, subjectId } = book;
  const quiz = listAssignments(db, subjectId)[0]?.id ?? '';
  expect(listRemembered(db).classes.map(({ name, className }) => [name, className])).toEqual([
    [null, null],
    ['Math 4', 'Room 12'],
  ]);
  expect(classNamed('Math 4').live).toMatchObject([
    { fileName: null, studentName: 'Ana Alvarez', holding: [place] },
    { fileName: 'Ben', studentName: 'Benny Brooks', holding: [place] },
  ]);
  expect(classNamed(null).live[0]?.holding).toMatchObject([{ assignmentName: 'Colours' }]);

  setScore(db, { assignmentId: quiz, studentId: studentIds[0], earned: 3700 });
  expect(classNamed('Math 4').live.map(({ holding }) => holding.length)).toEqual([0, 1]);
  voidAssignment(db, quiz, 'Given twice');
  expect(classNamed('Math 4').live.map(({ holding }) => holding.length)).toEqual([0, 0]);
});

test('retires a match once, with a reason, and touches nothing else', () => {
  const { db } = book;
  const benny = classNamed('Math 4').live[1]?.linkId ?? '';
  const scores = () => db.prepare('SELECT * FROM score').raw().all();
  const before = scores();
  expect(() => retireMatch(db, benny, ' ')).toThrow('Say why this match is wrong first');
  expect(() => retireMatch(db, benny, 'x'.repeat(501))).toThrow('(500 characters)');
  expect(() => retireMatch(db, 'nobody', 'x')).toThrow('That match is no longer on the list as it was.');

  const [, math] = retireMatch(db, benny, ` ${'x'.repeat(500)} `).classes;
  expect(math?.live).toHaveLength(1);
  expect(math?.retired).toMatchObject([
    { linkId: benny, retired: { reason: 'x'.repeat(500) }, holding: [place] },
  ]);
  expect(() => retireMatch(db, benny, 'again')).toThrow('Ben is already no longer matched to Benny Brooks');
  expect(scores()).toEqual(before);
});

test('names the child whom two matches lead to after a merge', () => {
  const [ana, benny] = book.studentIds;
  mergeStudents(book.db, { survivorId: ana, mergedId: benny });
  expect(classNamed('Math 4').shared).toEqual([
    { studentName: 'Ana Alvarez', fileNames: ['a student from an earlier file', '“Ben”'] },
  ]);
});
