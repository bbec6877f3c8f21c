import { expect, test } from 'vitest';
import { dayMonthYear, longDate, monthDayText, shortDate } from './dates';

test('a date without a time is that day on the clock of this computer', () => {
  const { TZ } = process.env;
  process.env.TZ = 'America/Chicago';
  try {
    expect(shortDate('2026-09-18')).toBe(new Date(2026, 8, 18).toLocaleDateString());
    expect(longDate('2026-09-18')).toBe(longDate('2026-09-18T23:59:59'));
  } finally {
    if (TZ === undefined) delete process.env.TZ;
    else process.env.TZ = TZ;
  }
  expect(longDate('last week')).toBe('');
});

test('days in English, whatever the computer speaks', () => {
  expect(dayMonthYear('2026-09-01')).toBe('1 September 2026');
  expect(['03-07', '12-31', '', '13-01', '02-00', null].map(monthDayText)).toEqual([
    '7 March',
    '31 December',
    '',
    '',
    '',
    '',
  ]);
});
