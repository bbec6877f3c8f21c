import { expect, test } from 'vitest';
import { NO_DECISIONS } from '#shared/exam-import/plan';
import { createSection } from '../../main/db/year';
import { applyImport, planFor } from '../../main/exam-import/import';
import {
  listAssignments,
  listCategories,
  setScore,
  updateAssignment,
  voidAssignment,
} from '../../main/gradebook/store';
import { testGradebook } from '../../main/gradebook/testing';
import { type GivenClass, readResults } from '../../sample/exam-results';
import { previewGroups } from './preview-groups';

test('says in one line each what would happen, in the words of the gradebook', () => {
  const { db, sectionId, subjectId, studentIds, yearId } = testGradebook();
  const other = createSection(db, { yearId, name: 'Room 14', gradeLevel: '4' });
  const categoryId = listCategories(db, subjectId)[0]?.id ?? null;
  const placed = (...exams: string[]) => exams.map((examId) => ({ examId, subjectId, categoryId }));
  const [ana, benny, chloe, dev] = studentIds;
  const math = (exams: GivenClass['exams']): GivenClass => ({
    id: 'c-1',
    name: 'Math 4',
    students: ['Ana Alvarez', 'Ben Brooks', 'Chloe', 'Dee'].map((name, place) => ({
      id: `s-${place}`,
      name,
    })),
    exams,
  });
  const first = [
    { id: 'e-1', title: 'Fractions', results: ['38', '20', '10', null] },
    { id: 'e-2', title: 'Gone', results: ['1', '1', '1', null] },
  ];
  applyImport(
    db,
    readResults([math(first)], '2026-11-01T08:00:00Z'),
    {
      ...NO_DECISIONS,
      classes: [{ examClassId: 'c-1', sectionId }],
      students: [ana, benny, chloe, null].map((studentId, place) => ({
        examClassId: 'c-1',
        examStudentId: `s-${place}`,
        studentId,
      })),
      exams: placed('e-1', 'e-2'),
    },
    '',
  );
  const [fractions, gone] = listAssignments(db, subjectId);
  setScore(db, { assignmentId: fractions?.id ?? '', studentId: chloe, earned: 1150 });
  updateAssignment(db, fractions?.id ?? '', { name: 'Fractions I' });
  voidAssignment(db, gone?.id ?? '', 'Given twice');

  const again = [
    { id: 'e-1', title: 'Fractions', worth: '50', results: ['38', null, '12', '9'] },
    { id: 'e-2', title: 'Gone', results: ['1', '1', '1', null] },
    {
      id: 'e-3',
      title: 'Decimals',
      worth: '40.50',
      results: ['40', { earned: '1', pending_points: '1' }, null, '7.25'],
    },
    { id: 'e-4', title: 'Shapes', results: ['40', '39', '38', '37'] },
    { id: 'e-5', title: 'Early', givenOn: '2026-08-01', results: ['40', '39', '38', '37'] },
  ];
  const club = {
    id: 'c-2',
    name: 'Club',
    students: [{ id: 's-1', name: 'Ana' }],
    exams: [{ id: 'e-9', title: 'Maps', results: ['1'] }],
  };
  const plan = planFor(db, readResults([math(again), club], '2026-10-20T08:00:00Z'), {
    ...NO_DECISIONS,
    classes: [{ examClassId: 'c-2', sectionId: other.id }],
    students: [{ examClassId: 'c-1', examStudentId: 's-3', studentId: dev }],
    exams: [...placed('e-3'), { examId: 'e-4', subjectId: null, categoryId: null }],
    useFile: [{ examId: 'e-1', what: 'name' }],
  });

  const groups = previewGroups(plan);
  expect(groups.map(({ heading, items }) => [heading, ...items.map(({ text }) => text)])).toEqual([
    [
      'This file is older than the last one brought in',
      expect.stringMatching(
        /^This file was made 20 October 2026 at .+; the newest one already brought in for Math 4 was made 1 November 2026 at /,
      ),
    ],
    ['Recognised for the first time', 'Dee is Dev Desai.'],
    ['Not recognised — nothing is written for them', 'Ana — waiting for you to say who they are.'],
    ['New in the gradebook', '“Decimals”, given 1 October 2026, out of 40.50 — Math, All work, Q1.'],
    [
      'Scores that will be written',
      '“Fractions I” · Dev Desai (Dee in the file): blank → 9',
      '“Decimals” · Ana Alvarez: blank → 40',
      '“Decimals” · Dev Desai (Dee in the file): blank → 7.25',
    ],
    [
      'What the file changes about an exam already in',
      '“Fractions I” is now out of 50, was 40; its scores change with it.',
    ],
    [
      'Waiting for marking — left blank',
      '“Decimals” · Benny Brooks (Ben Brooks in the file): 1 point of written answers still waiting for marking.',
    ],
    [
      'Did not sit — left blank, never marked missing',
      '“Fractions I” · Benny Brooks (Ben Brooks in the file): Did not sit the exam. The gradebook keeps 20.',
      '“Decimals” · Chloe Chen (Chloe in the file): Did not sit the exam.',
    ],
    [
      'Changed by you since the last import — yours stays unless you choose the file’s',
      'You renamed it “Fractions I”; the file calls it “Fractions”.',
      '“Fractions I” · Chloe Chen (Chloe in the file): You changed this to 11.5; the file says 12.',
    ],
    [
      'Removed by you earlier — not brought back',
      'You removed “Gone” from the gradebook after it came in, so it stays removed and nothing is written to it.',
    ],
    [
      'Exams that cannot come in yet',
      '“Early” was given on 1 August 2026, which is outside 2026–27, so there is no grading period to file it in. It stays out of this gradebook.',
    ],
    ['Left for later', '“Shapes” — offered again next time.'],
    ['Unchanged', '“Fractions I” · Ana Alvarez: 38'],
  ]);
  const choices = groups.flatMap(({ items }) => items.flatMap(({ choice }) => choice ?? []));
  expect(choices.map(({ label, chosen }) => [label, chosen])).toEqual([
    ['Use the file’s name', true],
    ['Use the file’s 12', false],
  ]);
});
