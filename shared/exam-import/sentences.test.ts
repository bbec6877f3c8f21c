/*
 * Pins the wording of the import texts where a time zone, a length, a count or a missing name
 * changes the result. Moments and dates come first, then counting and joining.
 */
import { expect, it } from 'vitest';
import {
  broughtIn,
  quoted,
  readableDate,
  readableInstant,
  retireExplained,
  scoresStay,
  stillWaiting,
} from './sentences';

it('says moments as this computer’s clock shows them', () => {
  const { TZ } = process.env;
  process.env.TZ = 'America/Chicago';
  try {
    const moments = ['2026-10-02T19:05:00.5Z', '2026-10-02T05:07:00Z', '2026-10-02T17:00:00Z', 'soon'];
    expect(moments.map(readableInstant)).toEqual([
      '2 October 2026 at 2:05 pm',
      '2 October 2026 at 12:07 am',
      '2 October 2026 at 12:00 pm',
      'soon',
    ]);
  } finally {
    // Assigning undefined to an environment variable would store the text "undefined", so a
    // variable that was unset before has to be deleted again.
    if (TZ === undefined) delete process.env.TZ;
    else process.env.TZ = TZ;
  }
  // Month 13 has the shape of a date but no month name, so the bare numbers are shown.
  expect(['2026-13-01', ''].map(readableDate)).toEqual(['1 13 2026', '']);
});

it('counts and joins as it is said', () => {
  // 60 characters stay whole and 61 become 59 plus an ellipsis, so both measure 62 with the
  // quotation marks.
  expect([60, 61].map((length) => quoted('x'.repeat(length)).length)).toEqual([62, 62]);
  expect(stillWaiting([])).toBeUndefined();
  expect(stillWaiting(['First.', 'Second.'])).toBe('First. One more question is waiting above.');
  const nothing = { scores: 0, exams: 0, newAssignments: [], changedAssignments: 0, studentsMatched: 0 };
  expect(broughtIn({ ...nothing, classesTied: 1 })).toBe(
    'No scores were written. Orvane will recognise 1 class from now on.',
  );
  const place = { assignmentName: 'Quiz', className: 'Room 12', subjectName: 'Math', periodLabel: 'Q1' };
  expect(scoresStay('Ana', [place, place])).toContain(
    'Ana keeps the ones that came in through this match, in “Quiz” (Room 12, Math, Q1) and “Quiz” (Room 12, Math, Q1).',
  );
  expect(retireExplained(null, 'Ana', 'Math 4')).toContain('again who this student is.');
});
