/*
 * Runs a table of due dates through `describeDueDate` and compares the level and text of each
 * remark word for word, so a change of wording there has to be made here too.
 */
import { expect, test } from 'vitest';
import { describeDueDate } from './due-date';

/**
 * The periods leave 15 to 19 November 2026 uncovered, so 2026-11-17 lies within the year but in no
 * period.
 */
const year = { label: '2026–27', startDate: '2026-09-01', endDate: '2027-06-30' };
const periods = [
  { id: 'q1', label: 'Q1', startDate: '2026-09-01', endDate: '2026-11-14' },
  { id: 'q2', label: 'Q2', startDate: '2026-11-20', endDate: '2027-01-31' },
];

test.each([
  ['2026-10-01', 'q1', null],
  ['2026-10-3', 'q1', null],
  ['', 'q1', null],
  [
    '2026-12-01',
    'q1',
    'note: 2026-12-01 falls in Q2, and this assignment is filed in Q1. It counts in Q1 — the grading period it is filed in decides that, not the date.',
  ],
  [
    '2026-11-17',
    'q2',
    'note: 2026-11-17 falls between grading periods. This assignment is filed in Q2, which runs 2026-11-20 to 2027-01-31, and counts there.',
  ],
  [
    '2062-10-01',
    'q1',
    'warn: 2062-10-01 is outside the 2026–27 school year, which runs 2026-09-01 to 2027-06-30. It is saved as typed and filed in Q1; check the year in the date before this goes on a report card.',
  ],
  ['2026-12-01', 'gone', 'note: 2026-12-01 falls in Q2.'],
  ['2026-11-17', 'gone', null],
])('a due date of %j, filed in %s', (dueDate, filedIn, remark) => {
  const said = describeDueDate(dueDate, filedIn, periods, year);
  // A null result passes through the `&&` unchanged, so the rows that expect null check that there
  // is no remark.
  expect(said && `${said.level}: ${said.text}`).toBe(remark);
});
