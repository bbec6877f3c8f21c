/*
 * Builds the rules for whole numbers within bounds; none of them converts a text to a number.
 */
import { MAX_HUNDREDTHS } from '../../grades/units';
import { only, type Rule, telling } from './rule';

/**
 * Both bounds are included. They are also attached as limits, so that a form can read them.
 */
export const whole = (least: number, most: number, complaint: string): Rule<number> =>
  telling(
    { least, most },
    only(
      (value) => Number.isInteger(value) && (value as number) >= least && (value as number) <= most,
      complaint,
    ),
  );

export const wholeFrom = (least: number, most: number) =>
  whole(least, most, `$ must be a whole number from ${least} to ${most}`);

/** For the number of rows that a list may return, and for other small counts. */
export const smallCount = whole(0, 100, '$ must be an integer in 0..100');

/**
 * Above this bound JavaScript can no longer tell all neighbouring integers apart.
 */
export const cents = whole(0, Number.MAX_SAFE_INTEGER, '$ must be a whole number of cents');

/**
 * Carries no limits for a form, unlike the rules built with `whole`.
 */
export const hundredths: Rule<number> = (value, field) => {
  if (!Number.isInteger(value)) return `"${field}" must be an integer number of hundredths`;
  if ((value as number) < 0) return `"${field}" cannot be negative`;
  return (value as number) > MAX_HUNDREDTHS && `"${field}" is unreasonably large`;
};
