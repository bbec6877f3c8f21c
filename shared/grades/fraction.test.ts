/*
 * Checks fraction arithmetic on small values worked out by hand, and that a zero denominator, a
 * division by zero and the rounding of a negative value throw.
 */
import { describe, expect, it } from 'vitest';
import {
  add,
  compare,
  DivisionByZero,
  div,
  equals,
  frac,
  ONE,
  roundHalfUpScaled,
  roundHalfUpToInteger,
  sub,
  sum,
  toString as text,
  ZERO,
} from './fraction';

describe('fractions', () => {
  it('are reduced, with the sign on top', () => {
    expect(frac(4, -6)).toEqual({ num: -2n, den: 3n });
    expect(frac(0, 7)).toEqual(ZERO);
    expect(sub(frac(1, 3), frac(1, 3))).toEqual({ num: 0n, den: 1n });
    expect(text(frac(950, 100))).toBe('19/2');
    expect(text(div(frac(10), frac(2)))).toBe('5');
  });

  it('stay exact where a double would not', () => {
    const third = frac(1, 3);
    expect(equals(add(add(third, third), third), ONE)).toBe(true);
    // As doubles both values would be 1, so only exact cross products show the difference.
    expect(compare(frac(10n ** 30n + 1n, 10n ** 30n), ONE)).toBe(1);
    expect(compare(frac(1799, 2000), frac(9, 10))).toBe(-1);
    expect(sum([])).toEqual(ZERO);
  });

  it('refuse to divide by zero', () => {
    expect(() => frac(1, 0)).toThrow(new DivisionByZero('constructing a fraction'));
    expect(() => div(ONE, ZERO)).toThrow('grade math: dividing fractions would divide by zero');
  });

  it('round halves up, and never a negative value', () => {
    expect([frac(5, 2), frac(7, 2), frac(249, 100), ZERO].map(roundHalfUpToInteger)).toEqual([
      3n,
      4n,
      2n,
      0n,
    ]);
    // An eighth of 100 is 12.5, exactly a half, so it becomes 13.
    expect(roundHalfUpScaled(frac(1, 8), 100)).toBe(13n);
    // BigInt division cuts toward zero, so without this error the rounding formula would turn -5/4
    // into 0 instead of -1.
    expect(() => roundHalfUpToInteger(frac(-1, 2))).toThrow('rounding a negative value is not defined');
  });
});
