import { expect, it } from 'vitest';
import { nextDate } from './schedule/cycle';
import { addDays, daysBetween, toLocalIso } from './time';
import { previousDate, weekRange } from './week';

it.each([
  ['2026-08-24', '2026-08-24', '2026-08-30'],
  ['2026-08-26', '2026-08-24', '2026-08-30'],
  ['2026-08-30', '2026-08-24', '2026-08-30'],
  ['2026-12-31', '2026-12-28', '2027-01-03'],
  ['2026-03-01', '2026-02-23', '2026-03-01'],
  ['0202-09-15', '0202-09-13', '0202-09-19'],
])('the school week of %s runs from %s to %s', (date, from, to) => {
  expect(weekRange(date)).toEqual({ from, to });
});

it('steps back exactly where it stepped forward', () => {
  for (let date = '1899-12-25'; date < '2101-01-01'; date = nextDate(date)) {
    const next = nextDate(date);
    if (previousDate(next) !== date || addDays(next, -1) !== date || daysBetween(date, next) !== 1)
      throw new Error(`from ${next} back to ${date}`);
  }
});

it('stores an instant as the wall clock shows it, without a fraction', () => {
  expect(toLocalIso(new Date(2026, 1, 3, 9, 5, 7, 999))).toBe('2026-02-03T09:05:07');
});
