import { expect, test } from 'vitest';
import { dollarsToCents, formatCents } from './money';

test.each([
  [0, '$0.00'],
  [5, '$0.05'],
  [1500, '$15.00'],
  [-250, '-$2.50'],
  [-1, '-$0.01'],
  [123456, '$1234.56'],
])('%i cents read %s', (cents, text) => {
  expect(formatCents(cents)).toBe(text);
});

test.each([
  ['12.5', 1250],
  ['0.29', 29],
  ['1.15', 115],
  ['-5', -500],
  ['0.004', 0],
  ['', 0],
  ['five', Number.NaN],
])('%j dollars are %d cents', (typed, cents) => {
  expect(dollarsToCents(typed)).toBe(cents);
});
