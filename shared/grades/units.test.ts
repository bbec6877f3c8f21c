import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { frac } from './fraction';
import {
  formatHundredths,
  formatPercentHundredths,
  InvalidNumericInput,
  MAX_HUNDREDTHS,
  parseHundredths,
  printHundredths,
  proportionToDisplayedPercentHundredths,
} from './units';

describe('a typed number', () => {
  it.each([
    [' 7.5 ', 750],
    ['\u00a07.05\t', 705],
    ['007', 700],
    ['00.5', 50],
    ['-0', 0],
    ['-0.00', 0],
    ['1000000', MAX_HUNDREDTHS],
  ])('%j is taken as %d hundredths', (typed, value) => {
    expect(parseHundredths(typed)).toBe(value);
  });

  it.each([
    ['  ', 'Score: nothing was entered'],
    ['89.955', 'Score: Orvane keeps two decimal places. Enter 89.95 or a shorter number.'],
    ['-1.234', 'Score: Orvane keeps two decimal places. Enter -1.23 or a shorter number.'],
    ['abc ', 'Score: "abc " is not a number.'],
    ['.5', 'Score: ".5" is not a number.'],
    ['5.', 'Score: "5." is not a number.'],
    ['+5', 'Score: "+5" is not a number.'],
    ['1,000', 'Score: "1,000" is not a number.'],
    ['1e3', 'Score: "1e3" is not a number.'],
    ['٣', 'Score: "٣" is not a number.'],
    ['9'.repeat(20), 'Score: that number is too large.'],
    ['-3', 'Score: cannot be negative.'],
    ['1000000.01', 'Score: 1000000 is the largest number this field takes. Check the number.'],
  ])('%j is refused', (typed, sentence) => {
    expect(() => parseHundredths(typed, { field: 'Score' })).toThrow(
      new InvalidNumericInput(sentence, typed),
    );
  });

  it('may be negative where the field says so', () => {
    expect(parseHundredths('-3', { allowNegative: true })).toBe(-300);
    expect(() => parseHundredths('-1000000.01', { allowNegative: true })).toThrow('largest number');
  });
});

describe('numbers as text', () => {
  it('come back as the same number when typed again', () => {
    fc.assert(
      fc.property(fc.integer({ min: -MAX_HUNDREDTHS, max: MAX_HUNDREDTHS }), fc.boolean(), (value, fixed) => {
        expect(parseHundredths(formatHundredths(value, { fixed }), { allowNegative: true })).toBe(value);
        expect(parseHundredths(printHundredths(value), { allowNegative: true })).toBe(value);
      }),
    );
  });

  it.each([
    [950, '9.5', '9.50', '9.50'],
    [1000, '10', '10.00', '10'],
    [1205, '12.05', '12.05', '12.05'],
    [5, '0.05', '0.05', '0.05'],
    [-950, '-9.5', '-9.50', '-9.50'],
    [MAX_HUNDREDTHS, '1000000', '1000000.00', '1000000'],
  ])('%d', (value, short, fixed, printed) => {
    expect(formatHundredths(value)).toBe(short);
    expect(formatHundredths(value, { fixed: true })).toBe(fixed);
    expect(printHundredths(value)).toBe(printed);
  });
});

it.each([
  [frac(1799, 2000), '90.0'],
  [frac(89949, 100000), '89.9'],
  [frac(2, 3), '66.7'],
  [frac(1, 2000), '0.1'],
  [frac(49, 100000), '0.0'],
  [frac(21, 20), '105.0'],
])('a grade is shown to one decimal, half up', (exact, shown) => {
  expect(formatPercentHundredths(proportionToDisplayedPercentHundredths(exact))).toBe(shown);
});
