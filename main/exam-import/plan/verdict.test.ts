import { expect, test } from 'vitest';
import type { ExamResult } from '../results-file-types';
import { verdictOf } from './verdict';

const whole: ExamResult = {
  examStudentId: 's-1',
  status: 'completed',
  earned: '38.5',
  gradedPossible: '40',
  pendingPoints: '0.00',
  adjustmentPoints: '-1.5',
  pointsPossible: '40.0',
  version: null,
};

test.each<[Partial<ExamResult>, string | number]>([
  [{}, 3850],
  [{ earned: '12.340' }, 1234],
  [{ status: 'absent', earned: null, gradedPossible: null, pendingPoints: '2' }, 'did-not-sit'],
  [{ status: 'in_progress', earned: null, gradedPossible: null }, 'not-finished'],
  [{ pendingPoints: '2', earned: '0.001' }, '2'],
  [
    { pointsPossible: '50', earned: '0.001' },
    'This result is worth 50 and the exam is worth 40, and this version of Orvane cannot hold a result worth a different total. Nothing is written for it.',
  ],
  [
    { earned: '12.3456000' },
    '12.3456000 has four decimal places, and Orvane keeps two. Change the hand-added points or marks in Quennet to two decimal places, then save the file again.',
  ],
  [
    { earned: '1000000.01' },
    '1000000.01 points is more than Orvane can hold — 1000000 is the most. Check the points in Quennet.',
  ],
  [
    { adjustmentPoints: '-0.125' },
    '0.125 has three decimal places, and Orvane keeps two. Change the hand-added points or marks in Quennet to two decimal places, then save the file again.',
  ],
])('only a result that is finished, marked and exact lands: %j', (given, expected) => {
  const verdict = verdictOf({ ...whole, ...given }, { pointsPossible: '40' });
  const { kind, ...rest } = verdict;
  expect(Object.values(rest)[0] ?? kind).toBe(expected);
});
