/*
 * Checks the totals of lost time from single minutes up to a whole summary, and the limits on a
 * range of days. The entries are small made-up ones, so each expected sum can be worked out by
 * hand.
 */
import { expect, it } from 'vitest';
import { rangeFault } from './limits';
import { bucketRange, type Counted, formatMinutes, minutesBetween, summarize } from './totals';

/**
 * The category serves as both id and name. Without one the name is empty, which the summary shows
 * as "Uncategorised".
 */
const lost = (date: string, minutes: number, category: string | null = null): Counted => ({
  ...{ date, minutes, categoryId: category, categoryName: category ?? '' },
});

it('counts whole minutes, the half ones up, and none where the times make no sense', () => {
  const start = '2026-11-01T00:59:00';
  // The gaps are 29, 30 and 90 seconds, two hours, minus one minute, and a time that cannot be
  // parsed. Read as local time where clocks go back that night, the two hours would come out as
  // 180 minutes.
  const ends = ['00:59:29', '00:59:30', '01:00:30', '02:59:00', '00:58:00', 'noon'];
  expect(ends.map((end) => minutesBetween(start, `2026-11-01T${end}`))).toEqual([0, 1, 2, 120, 0, 0]);
});

// A key is the first day of its week or month, so it can lie before the range: 9 September 2026 is
// a Wednesday, and its week starts on the 7th. A range that runs backwards has no keys.
it.each([
  ['2026-09-09', '2026-09-30', 'week', ['2026-09-07', '2026-09-14', '2026-09-21', '2026-09-28']],
  ['2026-09-09', '2026-09-30', 'month', ['2026-09-01']],
  ['2026-01-31', '2026-03-01', 'month', ['2026-01-01', '2026-02-01', '2026-03-01']],
  ['2026-03-29', '2026-03-29', 'week', ['2026-03-23']],
  ['2026-03-29', '2026-03-01', 'week', []],
] as const)('%s to %s by %s', (from, to, grain, keys) => {
  expect(bucketRange(from, to, grain)).toEqual(keys);
});

it('adds up to the same minutes by week, by category and in all', () => {
  // The 500 minutes of 7 September fall before the range and must not count, though that day is
  // still the key of the first week. The entry with 0 minutes adds no time but counts as an entry.
  const entries = [
    lost('2026-09-07', 500, 'Drill'),
    lost('2026-09-09', 104, 'Drill'),
    lost('2026-09-09', 100, 'Assembly'),
    lost('2026-09-20', 100, 'Drill'),
    lost('2026-09-22', 36),
    lost('2026-09-22', 0, 'Zebra'),
  ];
  const range = { from: '2026-09-08', to: '2026-09-22', grain: 'week' } as const;
  // The shares are of 340 minutes and each is rounded by itself: 204 is 60 %, 100 is 29.4 and
  // becomes 29, 36 is 10.6 and becomes 11.
  expect(summarize(entries, range)).toEqual({
    ...range,
    totalMinutes: 340,
    totalEntries: 5,
    buckets: [
      { key: '2026-09-07', minutes: 204, entries: 2 },
      { key: '2026-09-14', minutes: 100, entries: 1 },
      { key: '2026-09-21', minutes: 36, entries: 2 },
    ],
    categories: [
      { categoryId: 'Drill', categoryName: 'Drill', minutes: 204, entries: 2, percent: 60 },
      { categoryId: 'Assembly', categoryName: 'Assembly', minutes: 100, entries: 1, percent: 29 },
      { categoryId: null, categoryName: 'Uncategorised', minutes: 36, entries: 1, percent: 11 },
      { categoryId: 'Zebra', categoryName: 'Zebra', minutes: 0, entries: 1, percent: 0 },
    ],
    notableDays: [
      { date: '2026-09-09', minutes: 204, entries: 2, categories: ['Drill', 'Assembly'] },
      { date: '2026-09-20', minutes: 100, entries: 1, categories: ['Drill'] },
      { date: '2026-09-22', minutes: 36, entries: 2, categories: ['Uncategorised', 'Zebra'] },
    ],
  });
});

it('names the five worst days, of equal ones the earlier', () => {
  // Six days compete for five places. The 10th leads with 20 minutes, the rest tie at 10, and so
  // the 9th, the latest of them, drops out.
  const week = [5, 6, 7, 8, 9, 10].map((day) =>
    lost(`2026-10-${String(day).padStart(2, '0')}`, day === 10 ? 20 : 10),
  );
  const { notableDays } = summarize(week, { from: '2026-10-01', to: '2026-10-31', grain: 'month' });
  expect(notableDays.map(({ date }) => date.slice(8))).toEqual(['10', '05', '06', '07', '08']);
});

it('writes minutes as they are said', () => {
  expect([0, 59, 60, 61, 600].map(formatMinutes)).toEqual(['0 min', '59 min', '1 h', '1 h 1 min', '10 h']);
});

// A single day is a valid range. 30 February lies between the year limits and is refused because
// there is no such day.
it.each([
  ['2026-09-01', '2026-09-01', null],
  ['2026-09-02', '2026-09-01', '“To” cannot be before “From”.'],
  ['0002-09-01', '2026-09-01', 'Choose two dates between 1900 and 2199.'],
  ['2026-09-01', '2200-01-01', 'Choose two dates between 1900 and 2199.'],
  ['2026-02-30', '2026-09-01', 'Choose two dates between 1900 and 2199.'],
  ['', '', 'Choose two dates between 1900 and 2199.'],
])('a range from %j to %j', (from, to, fault) => {
  expect(rangeFault(from, to)).toBe(fault);
});
