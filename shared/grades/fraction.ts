/**
 * Exact fractions. G15 and G7 are grade rules, which are listed in `math.ts`.
 *
 * Grades are sums of products of averages and weights. Their denominators get too large for a floating-point number to be
 * exact. With BigInt they stay exact, so a grade on the boundary between two bands always gets the right one.
 */

/** Always reduced, with `den` at least 1. So equal values have equal fields. */
export interface Fraction {
  readonly num: bigint;
  readonly den: bigint;
}

export class DivisionByZero extends Error {
  constructor(what: string) {
    super(`grade math: ${what} would divide by zero`);
    this.name = 'DivisionByZero';
  }
}

function gcd(a: bigint, b: bigint): bigint {
  let [x, y] = [a < 0n ? -a : a, b < 0n ? -b : b];
  while (y !== 0n) [x, y] = [y, x % y];
  return x;
}

export function frac(num: number | bigint, den: number | bigint = 1n): Fraction {
  let n = BigInt(num);
  let d = BigInt(den);
  if (d === 0n) throw new DivisionByZero('constructing a fraction');
  if (d < 0n) {
    n = -n;
    d = -d;
  }
  const divisor = gcd(n, d);
  return divisor > 1n ? { num: n / divisor, den: d / divisor } : { num: n, den: d };
}

export const ZERO: Fraction = frac(0);
export const ONE: Fraction = frac(1);

export const add = (a: Fraction, b: Fraction): Fraction => frac(a.num * b.den + b.num * a.den, a.den * b.den);
export const sub = (a: Fraction, b: Fraction): Fraction => frac(a.num * b.den - b.num * a.den, a.den * b.den);
export const mul = (a: Fraction, b: Fraction): Fraction => frac(a.num * b.num, a.den * b.den);

export function div(a: Fraction, b: Fraction): Fraction {
  if (b.num === 0n) throw new DivisionByZero('dividing fractions');
  return frac(a.num * b.den, a.den * b.num);
}

export const sum = (values: readonly Fraction[]): Fraction => values.reduce(add, ZERO);

export function compare(a: Fraction, b: Fraction): -1 | 0 | 1 {
  const left = a.num * b.den;
  const right = b.num * a.den;
  if (left === right) return 0;
  return left < right ? -1 : 1;
}

export const equals = (a: Fraction, b: Fraction): boolean => compare(a, b) === 0;
export const isZero = (value: Fraction): boolean => value.num === 0n;
export const isNegative = (value: Fraction): boolean => value.num < 0n;

/** Rounds to the nearest whole number, and halves up (G7). */
export function roundHalfUpToInteger(value: Fraction): bigint {
  if (isNegative(value)) {
    throw new Error('grade math: rounding a negative value is not defined by the rules');
  }
  return (2n * value.num + value.den) / (2n * value.den);
}

export const roundHalfUpScaled = (value: Fraction, scale: number | bigint): bigint =>
  roundHalfUpToInteger(mul(value, frac(scale)));

/** For diagnostics and test messages only: never compare or store what this returns. */
export const toApproximateNumber = (value: Fraction): number => Number(value.num) / Number(value.den);

const asText = (value: Fraction): string =>
  value.den === 1n ? String(value.num) : `${value.num}/${value.den}`;

export { asText as toString };
