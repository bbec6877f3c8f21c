import { expect, test } from 'vitest';
import { asBytes, resultsFile } from '../../sample/exam-results';
import { randomFrom } from '../../sample/random';
import { holdPoints, samePoints } from './points';
import { MAX_RESULTS_BYTES, readResultsFile } from './read-file';

const good = () =>
  resultsFile([
    {
      id: 'c-1',
      name: 'Math 4',
      term: '',
      students: [
        { id: 's-1', name: 'Ana A.' },
        { id: 'constructor', name: 'Ben B.', onList: false },
      ],
      exams: [
        { id: 'toString', title: 'Fractions', results: ['38.5', null] },
        { id: 'e-2', title: 'Decimals', results: ['7', { status: 'in_progress', earned: '3' }] },
      ],
    },
    { id: 'c-2', name: 'Science', students: [{ id: 's-1', name: 'Cleo' }], exams: [] },
  ]);

type File = ReturnType<typeof good>;
type Class = File['classes'][number];
// biome-ignore lint/suspicious/noExplicitAny: the files of these tests are wrong on purpose.
type Anything = any;

const read = (change: (file: Anything) => void = () => {}) => {
  const file = good();
  change(file);
  return readResultsFile(asBytes(file));
};
const refusalOf = (bytes: Uint8Array) => {
  const answer = readResultsFile(bytes);
  return answer.ok ? 'none' : answer.refusal.kind;
};

test('a good file is read as it stands, whatever else is in it', () => {
  const answer = read((file) => {
    file.extra = { anything: [1] };
    file.version = 1.0;
    file.classes[0].exams[1].results[0].adjustment_points = '-0';
  });
  if (!answer.ok) throw new Error(answer.refusal.sentence);
  const [math, science] = answer.file.classes;
  expect(answer.file).toMatchObject({ version: 1, madeAt: '2026-10-13T19:30:00Z' });
  expect(math?.students[1]).toEqual({ examStudentId: 'constructor', name: 'Ben B.', onList: false });
  expect(math?.exams[0]?.results).toMatchObject([
    { status: 'completed', earned: '38.5', pointsPossible: '40' },
    { status: 'absent', earned: null, gradedPossible: null },
  ]);
  expect(science).toMatchObject({ term: null, exams: [] });
});

test('a file of another kind is refused for what it is', () => {
  const text = JSON.stringify(good());
  const bytes = (content: string) => new TextEncoder().encode(content);
  const padded = (length: number) => bytes(text.padEnd(length));
  expect(
    [
      padded(MAX_RESULTS_BYTES),
      padded(MAX_RESULTS_BYTES + 1),
      bytes(`\ufeff${text}`),
      bytes(`\ufeff\ufeff${text}`),
      new Uint8Array([...bytes('{"format":"tarnlet-results","x":"'), 0xff, ...bytes('"}')]),
      bytes(text.slice(0, -1)),
      bytes(`[${text}]`),
      bytes('['.repeat(100_000)),
      bytes(`{"format":${'['.repeat(100_000)}${']'.repeat(100_000)}}`),
      bytes('{}'),
      bytes('{"format":"tarnlet-results "}'),
      bytes('{"format":"tarnlet-results","version":2}'),
      bytes('{"format":"tarnlet-results","version":"2"}'),
    ].map(refusalOf),
  ).toEqual([
    'none',
    'too-large',
    'none',
    'not-results',
    'not-results',
    'not-results',
    'not-results',
    'not-results',
    'other-kind',
    'other-kind',
    'other-kind',
    'newer-version',
    'malformed',
  ]);
});

const inClass = (change: (examClass: Anything, file: File) => void) => (file: File) =>
  change(file.classes[0] as Class, file);
const inExam = (change: (exam: Anything, file: File) => void) =>
  inClass((examClass, file) => change(examClass.exams[0], file));
const inResult = (change: (result: Anything) => void) => inExam((exam) => change(exam.results[0]));

const FRACTIONS = 'in “Fractions” for “Math 4”, ';
const longTitle = 'T'.repeat(61);

test.each<[string, (file: Anything) => void]>([
  ['the version of the file is not a whole number', (file) => Object.assign(file, { version: 0 })],
  ['the file leaves out when it was made', (file) => delete file.made_at],
  [
    'the data layout of the program that made it is not a whole number',
    (file) => Object.assign(file.made_by, { schema: '14' }),
  ],
  [
    'when it was made is not written as a moment in time',
    (file) => Object.assign(file, { made_at: '2026-10-13T24:00:00Z' }),
  ],
  ['the file holds no classes', (file) => Object.assign(file, { classes: [] })],
  [
    'its classes run to more than a results file allows',
    (file) => Object.assign(file, { classes: Array(51).fill(file.classes[1]) }),
  ],
  ['the 2nd class is not written as a class', (file) => file.classes.splice(1, 1, [])],
  [
    'two classes carry the same identifier, so Orvane cannot tell them apart',
    (file) => Object.assign(file.classes[1], { exam_class_id: 'c-1' }),
  ],
  ['in the 1st class, the name of the class is empty', inClass((own) => Object.assign(own, { name: '' }))],
  [
    'in the class “Math 4”, the name of a student holds a character a results file must not contain',
    inClass((own) => Object.assign(own.students[0], { name: 'Ana\u0085' })),
  ],
  [
    'in the class “Math 4”, Ana A. and Ben B. carry the same identifier, so Orvane cannot tell them apart',
    inClass((own) => Object.assign(own.students[1], { exam_student_id: 's-1' })),
  ],
  [
    'in the 1st exam for “Math 4”, the title of an exam is empty',
    inExam((exam) => Object.assign(exam, { title: ' \u00a0' })),
  ],
  [
    '“Decimals” and “Fractions” carry the same identifier, so Orvane cannot tell them apart',
    inClass((own) => Object.assign(own.exams[1], { exam_id: 'toString' })),
  ],
  [
    '“Fractions” for “Math 4” is dated 2026-02-29, which is not a real date',
    inExam((exam) => Object.assign(exam, { given_on: '2026-02-29' })),
  ],
  [
    `in “${longTitle.slice(0, 59)}…” for “Math 4”, the file does not write what an exam is worth the way a results file must write points`,
    inExam((exam) => Object.assign(exam, { title: longTitle, points_possible: 40 })),
  ],
  [
    `${FRACTIONS}Ben B. has no result, and every exam must carry one result for each student in the class`,
    inExam((exam) => exam.results.pop()),
  ],
  [`${FRACTIONS}Ana A. has two results`, inExam((exam) => exam.results.splice(1, 1, exam.results[0]))],
  [
    `${FRACTIONS}a result names a student who is not in the class`,
    inResult((result) => Object.assign(result, { exam_student_id: 's-9' })),
  ],
  [
    `${FRACTIONS}the file does not write the points for Ana A. the way a results file must write points`,
    inResult((result) => Object.assign(result, { earned: '040' })),
  ],
  [
    `${FRACTIONS}Ana A. is marked as not sitting the exam but has points`,
    inResult((result) => Object.assign(result, { status: 'absent', earned: '0' })),
  ],
  [
    `${FRACTIONS}Ana A. has points without the points graded so far, or the other way round`,
    inResult((result) => Object.assign(result, { graded_possible: null })),
  ],
])('says where the file is wrong: %s', (detail, change) => {
  const answer = read(change);
  expect(answer.ok ? '' : answer.refusal.sentence).toBe(
    `This results file cannot be read: ${detail}. Save it again from Quennet and open the new file; nothing was changed.`,
  );
});

test('a damaged file is read or refused, and never more than that', () => {
  const random = randomFrom('damaged');
  const whole = asBytes(good());
  const nothings = ['null', '0', '""', '[]', '{}', '-1e999', '"\\ud800"', '{"__proto__":1}'];
  const kinds = new Set<string>();
  for (let round = 0; round < 3000; round += 1) {
    const place = Math.floor(random.next() * whole.length);
    if (round % 3 === 0) {
      kinds.add(refusalOf(whole.slice(0, place)));
    } else if (round % 3 === 1) {
      kinds.add(refusalOf(whole.with(place, Math.floor(random.next() * 256))));
    } else {
      // Replaces one value of the file, mostly by one of another type.
      const text = JSON.stringify(good());
      const values = [...text.matchAll(/(?<=:)("[^"]*"|\d+|null|true)/g)];
      const { index = 0, 0: value = '' } = values[place % values.length] ?? {};
      const other = nothings[round % nothings.length] ?? '';
      kinds.add(
        refusalOf(new TextEncoder().encode(text.slice(0, index) + other + text.slice(index + value.length))),
      );
    }
  }
  expect([...kinds].sort()).toEqual(['malformed', 'none', 'not-results', 'other-kind']);
});

test('points are held exactly or not at all', () => {
  expect(['40.100000', '0.5', '7', '1000000', '1000000.01', '40.125', '2000000.125'].map(holdPoints)).toEqual(
    [
      { ok: true, hundredths: 4010 },
      { ok: true, hundredths: 50 },
      { ok: true, hundredths: 700 },
      { ok: true, hundredths: 100_000_000 },
      { ok: false, why: 'too-large' },
      { ok: false, why: 'decimals' },
      { ok: false, why: 'decimals' },
    ],
  );
  expect([samePoints('40', '40.00'), samePoints('0', '0.000'), samePoints('40', '4.0')]).toEqual([
    true,
    true,
    false,
  ]);
});
