import { describe, expect, it, test } from 'vitest';
import { addDays } from '../time';
import type { AttendanceDay } from './day';
import { patternFlags } from './patterns';
import { expectedAtRally, notExpectedAtRally, rallyHeadline } from './rally';
import { attendanceRate, EMPTY_TALLY, tally } from './tally';

const MONDAY = '2026-10-05';
const why = (excused = false) => ({ reason: 'other' as const, excused, note: null });
const day = (studentId: string, more: Partial<AttendanceDay> = {}): AttendanceDay => ({
  studentId,
  date: MONDAY,
  taken: true,
  status: 'present',
  outIntervals: [],
  ...more,
});
const out = (departure: string, returned: string | null, sort = 0) => ({
  id: departure,
  departure,
  returned,
  sort,
  ...why(),
});
const absent = (excused?: boolean): Partial<AttendanceDay> => ({ status: 'absent', absence: why(excused) });
const late = (excused?: boolean): Partial<AttendanceDay> => ({
  tardy: { arrival: '09:15', ...why(excused) },
});

describe('at the rally point', () => {
  const days = [
    day('here'),
    day('unmarked', { taken: false }),
    day('absent', absent()),
    day('late', late()),
    day('out', { outIntervals: [out('10:40', '13:15'), out('14:30', null, 1)] }),
  ];
  test.each<[string, string[], string[]]>([
    ['09:14', ['here', 'out'], ['not-taken', 'absent', 'not-yet-arrived expected 09:15']],
    ['09:15', ['here', 'late', 'out'], ['not-taken', 'absent']],
    ['10:40', ['here', 'late'], ['not-taken', 'absent', 'signed-out out 10:40–13:15']],
    ['13:15', ['here', 'late', 'out'], ['not-taken', 'absent']],
    ['14:30', ['here', 'late'], ['not-taken', 'absent', 'signed-out out since 14:30']],
  ])('every child is on one of two lists at %s', (time, here, missing) => {
    expect(expectedAtRally(days, time)).toEqual(here);
    expect(
      notExpectedAtRally(days, time).map(({ reason, detail }) => [reason, detail].filter(Boolean).join(' ')),
    ).toEqual(missing);
  });

  test.each([
    [{ enrolled: 0, registerTaken: false, expected: 0, unaccounted: 0 }, /^Nobody is enrolled/],
    [
      { enrolled: 24, registerTaken: false, expected: 0, unaccounted: 24 },
      /All 24 children are listed as NOT/,
    ],
    [{ enrolled: 24, registerTaken: true, expected: 24, unaccounted: 0 }, /^All 24 children should be here/],
    [{ enrolled: 24, registerTaken: true, expected: 23, unaccounted: 1 }, /^23 should be here; 1 NOT ACC/],
  ])('the first line says what to do: %o', (counts, sentence) => {
    expect(rallyHeadline(counts)).toMatch(sentence);
  });
});

it('counts taken days only, and excused apart from unexcused', () => {
  const counts = tally([
    day('a', { taken: false, ...absent() }),
    day('a', absent(true)),
    day('a', { status: 'absent', outIntervals: [out('10:00', null)] }),
    day('a', { ...late(true), outIntervals: [out('09:30', '09:40'), out('10:40', null, 1)] }),
    day('a', late()),
  ]);
  expect(counts).toEqual({
    takenDays: 4,
    absentExcused: 1,
    absentUnexcused: 1,
    tardyExcused: 1,
    tardyUnexcused: 1,
    leftEarly: 1,
    outIntervals: 2,
    presentDays: 2,
  });
});

test.each([
  [0, 0, null],
  [3, 3, '100.0'],
  [2, 3, '66.7'],
  [1, 16, '6.3'],
  [0, 5, '0.0'],
])('%i of %i days present is %s', (presentDays, takenDays, rate) => {
  expect(attendanceRate({ ...EMPTY_TALLY, presentDays, takenDays })).toBe(rate);
});

describe('a pattern', () => {
  /** Each letter is a school day, from Monday on: p present, u absent unexcused, e absent excused, l late, - not taken. */
  const flagsOf = (days: string) => {
    const kinds = { p: {}, u: absent(), e: absent(true), l: late(), '-': { taken: false, ...absent() } };
    const list = [...days].map((letter, index) =>
      day('a', {
        date: addDays(MONDAY, index + 2 * Math.floor(index / 5)),
        ...kinds[letter as keyof typeof kinds],
      }),
    );
    return patternFlags(list.reverse()).map(({ detail, dates }) => `${detail}: ${dates.length}`);
  };
  test.each([
    ['pupupuppp', ['3 unexcused absences in 9 taken days: 3']],
    ['pupp-uppppup', ['3 unexcused absences in 10 taken days: 3']],
    ['uuuppuppppppp', ['4 unexcused absences in 10 taken days: 4']],
    ['uppppuppppppppppu', []],
    ['llllllp', ['late 3 taken days in a row: 3', 'late 3 taken days in a row: 3']],
    ['ll-lpll', ['late 3 taken days in a row: 3']],
    ['eppppuppppe', ['3 absences on a Monday: 3']],
  ])('in %s', (days, flags) => {
    expect(flagsOf(days)).toEqual(flags);
  });
});
