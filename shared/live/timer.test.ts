import { expect, it } from 'vitest';
import { formatClock } from './timer';

it.each([
  [-5, '0:00'],
  [1, '0:01'],
  [1001, '0:02'],
  [59_001, '1:00'],
  [3_599_001, '1:00:00'],
  [3_909_000, '1:05:09'],
])('%i ms read %s', (ms, clock) => {
  expect(formatClock(ms)).toBe(clock);
});
