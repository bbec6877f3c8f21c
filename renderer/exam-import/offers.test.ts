import { expect, test } from 'vitest';
import { NO_DECISIONS } from '#shared/exam-import/plan';
import type { RememberedList } from '#shared/exam-import/replies';
import { planFor } from '../../main/exam-import/import';
import { testGradebook } from '../../main/gradebook/testing';
import { readResults } from '../../sample/exam-results';
import { withClassDecision } from './answers';
import { examHandles, nameOffers, pickerNames } from './offers';
import { previewGroups } from './preview-groups';
import { retireButtonLabels } from './retire-labels';

test('no two controls read alike, and a name is offered only where it means one child', () => {
  const { db, sectionId, studentIds } = testGradebook();
  const names = ['ANA  Alvarez ', 'Benny Brooks', 'benny brooks', 'Chloe-Chen', 'Dev Desai', 'Dev Desai'];
  const students = names.map((name, place) => ({ id: `s-${place}`, name }));
  const results = names.map(() => '1');
  const exam = (id: string, title: string, givenOn: string) => ({ id, title, givenOn, results });
  const file = readResults([
    {
      id: 'c-1',
      name: 'Math 4',
      students,
      exams: [
        exam('e-1', 'Quiz', '2026-10-01'),
        exam('e-2', 'Quiz', '2026-10-02'),
        exam('e-3', 'Quiz', '2026-10-02'),
        exam('e-4', 'Test', '2026-10-02'),
      ],
    },
  ]);
  const answers = { ...NO_DECISIONS, classes: [{ examClassId: 'c-1', sectionId }] };
  const plan = planFor(db, file, answers);
  expect([...examHandles(plan).values()]).toEqual([
    '“Quiz”, given 1 October 2026',
    '“Quiz”, given 2 October 2026 (1 of 2)',
    '“Quiz”, given 2 October 2026 (2 of 2)',
    '“Test”',
  ]);
  const later = ['e-1', 'e-2', 'e-3'].map((examId) => ({ examId, subjectId: null, categoryId: null }));
  const left = previewGroups(planFor(db, file, { ...answers, exams: later })).at(-1);
  expect(left?.items.map(({ text }) => text)).toEqual([
    '“Quiz”, given 1 October 2026 — offered again next time.',
    '“Quiz”, given 2 October 2026 (1 of 2) — offered again next time.',
    '“Quiz”, given 2 October 2026 (2 of 2) — offered again next time.',
  ]);

  const [math] = plan.classes;
  expect([...(math ? pickerNames(math).values() : [])].slice(4)).toEqual([
    'Dev Desai (1 of 2)',
    'Dev Desai (2 of 2)',
  ]);
  expect([...nameOffers(plan, answers)]).toEqual([
    [
      'c-1:s-0',
      { label: 'Use “Ana Alvarez”', note: 'Ana Alvarez in Room 12 has this name.', studentId: studentIds[0] },
    ],
  ]);
  const taken = [{ examClassId: 'c-1', examStudentId: 's-3', studentId: studentIds[0] }];
  const answered = { ...answers, students: taken, exams: later };
  expect(nameOffers(plan, answered).size).toBe(0);
  // Choosing the right class removes the answers about the children and subjects of the wrong one.
  expect(math && withClassDecision(answered, math, sectionId)).toEqual(answers);
});

test.each([
  [['Benjamin Brooks'], ['Benjamin Brooks goes by Benny Brooks in Room 12.']],
  [['Benjamin Brooks', 'Benny Brooks'], []],
])('a child is offered under the name that the school has, unless %j could be two', (names, notes) => {
  const { db, sectionId } = testGradebook();
  const students = names.map((name, place) => ({ id: `s-${place}`, name }));
  const exams = [{ id: 'e-1', title: 'Quiz', results: names.map(() => '1') }];
  const answers = { ...NO_DECISIONS, classes: [{ examClassId: 'c-1', sectionId }] };
  const plan = planFor(db, readResults([{ id: 'c-1', name: 'Math 4', students, exams }]), answers);
  expect([...nameOffers(plan, answers).values()].map(({ note }) => note)).toEqual(notes);
});

test('the button of each remembered match names it alone', () => {
  const match = (linkId: string, fileName: string | null) => ({
    linkId,
    fileName,
    studentName: 'Ana Alvarez',
    matchedAt: '2026-10-01T08:00:00',
    retired: null,
    holding: [],
  });
  const rest = { className: null, retired: [], shared: [] };
  const list: RememberedList = {
    classes: [
      {
        examClassId: 'c-1',
        name: 'Math',
        term: 'Fall',
        live: [match('1', 'Ana'), match('2', null)],
        ...rest,
      },
      { examClassId: 'c-2', name: 'Art', term: null, live: [match('3', 'Ana')], ...rest },
      { examClassId: 'c-3', name: 'Art', term: null, live: [match('4', 'Ana')], ...rest },
    ],
  };
  expect([...retireButtonLabels(list).values()]).toEqual([
    '“Ana” in Math · Fall is not Ana Alvarez…',
    'A student whose name the next results file will show is not Ana Alvarez…',
    '“Ana” in Art is not Ana Alvarez (1 of 2)…',
    '“Ana” in Art is not Ana Alvarez (2 of 2)…',
  ]);
});
