import { describe, expect, it } from 'vitest';
import { add, frac } from './fraction';
import { type Average, NO_AVERAGE } from './math';
import {
  assignmentEntryMode,
  averagesEqual,
  BLANK_GRADE,
  DEFAULT_ESNU_SCALE,
  DEFAULT_LETTER_SCALE,
  DEFAULT_MARK_SCALE,
  defaultPointsPossible,
  divergesFromIssued,
  isMarkLabel,
  pointsForMark,
  renderGrade,
  type ScaleBand,
  validateScale,
} from './scales';

const percent = (value: number): Average => ({ present: true, value: frac(Math.round(value * 100), 10_000) });

it.each([
  [89.95, '90.0 A'],
  [89.94, '89.9 B'],
  [59.95, '60.0 D'],
  [59.94, '59.9 F'],
  [0, '0.0 F'],
  [105, '105.0 A'],
])('%d%% is shown, and banded, as %s', (value, shown) => {
  const { percentText, label } = renderGrade(percent(value), DEFAULT_LETTER_SCALE);
  expect(`${percentText} ${label}`).toBe(shown);
});

it('never shows a blank grade as a zero', () => {
  expect(renderGrade(NO_AVERAGE, DEFAULT_LETTER_SCALE)).toBe(BLANK_GRADE);
});

describe('marks', () => {
  it.each([
    [[4, 4], '100.0 4'],
    [[4, 3], '87.5 4'],
    [[3, 3], '75.0 3'],
    [[3, 2], '62.5 3'],
    [[2, 2], '50.0 2'],
    [[2, 1], '37.5 2'],
    [[1, 1], '25.0 1'],
  ])('of %j make a grade by their points', ([first = 0, second = 0], shown) => {
    const { percentText, label } = renderGrade(percent(((first + second) / 8) * 100), DEFAULT_MARK_SCALE);
    expect(`${percentText} ${label}`).toBe(shown);
  });

  it('are typed in any case and store their points', () => {
    expect(pointsForMark(' e ', DEFAULT_ESNU_SCALE)).toBe(400);
    expect([isMarkLabel('s', DEFAULT_ESNU_SCALE), isMarkLabel('A', DEFAULT_LETTER_SCALE)]).toEqual([
      true,
      false,
    ]);
    expect(() => pointsForMark('X', DEFAULT_ESNU_SCALE)).toThrow(
      '"X" is not a mark on the E / S / N / U scale. Enter one of: E, S, N, U.',
    );
    expect(() => pointsForMark('A', DEFAULT_LETTER_SCALE)).toThrow(
      'Marks can only be typed on a mark scale.',
    );
  });

  it('are typed only on an assignment worth the maximum of the scale', () => {
    expect(assignmentEntryMode(400, DEFAULT_MARK_SCALE)).toBe('mark');
    expect(assignmentEntryMode(1000, DEFAULT_MARK_SCALE)).toBe('numeric');
    expect(assignmentEntryMode(400, DEFAULT_LETTER_SCALE)).toBe('numeric');
    expect([defaultPointsPossible(DEFAULT_MARK_SCALE), defaultPointsPossible(DEFAULT_LETTER_SCALE)]).toEqual([
      400, 10_000,
    ]);
  });
});

describe('a scale', () => {
  const band = (label: string, minPercent: number, points?: number): ScaleBand => ({
    label,
    minPercent,
    ...(points === undefined ? {} : { points }),
  });

  it.each<['percent-letter' | 'mark', ScaleBand[], string]>([
    ['percent-letter', [], 'A scale needs at least one band.'],
    [
      'percent-letter',
      [band('A', 9000), band('B', 9000)],
      'Scale bands must go from highest to lowest: "B" (90.0) is not below "A" (90.0).',
    ],
    ['percent-letter', [band('A', 500)], 'The lowest band must start at 0, so every value falls somewhere.'],
    ['percent-letter', [band('A', 9000), band('a ', 0)], 'Two bands cannot share a label.'],
    ['mark', [band('4', 0)], 'Mark "4" needs a point value.'],
    ['mark', [band('4', 0, -1)], 'Mark "4" cannot be negative.'],
  ])('%s %j is refused', (kind, bands, sentence) => {
    expect(() => validateScale({ kind, bands })).toThrow(sentence);
  });

  it('of the program itself is valid', () => {
    for (const scale of [DEFAULT_LETTER_SCALE, DEFAULT_MARK_SCALE, DEFAULT_ESNU_SCALE]) validateScale(scale);
  });
});

it('differs from what was issued only in what the family saw', () => {
  const differs = (live: Average, percentText: string, label: string) =>
    divergesFromIssued(live, DEFAULT_LETTER_SCALE, { percentText, label });
  expect([differs(percent(89.95), '90.0', 'A'), differs(NO_AVERAGE, '', '')]).toEqual([false, false]);
  expect([
    differs(percent(89.94), '90.0', 'A'),
    differs(percent(90), '90.0', 'B'),
    differs(NO_AVERAGE, '90.0', 'A'),
  ]).toEqual([true, true, true]);
});

it('compares averages exactly', () => {
  const half: Average = { present: true, value: add(frac(1, 4), frac(1, 4)) };
  expect(averagesEqual(half, percent(50))).toBe(true);
  expect(averagesEqual(NO_AVERAGE, NO_AVERAGE)).toBe(true);
  expect(averagesEqual(NO_AVERAGE, percent(0))).toBe(false);
});
