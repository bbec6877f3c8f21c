import { Refusal } from '../refusal';
import { type Fraction, frac, isNegative, roundHalfUpScaled } from './fraction';

/**
 * Points, weights and percents are whole hundredths everywhere (G15). What the teacher types is stored exactly or refused,
 * and never rounded.
 *
 * G15 and G7 are grade rules, which are listed in `math.ts`.
 */

export const HUNDREDTHS_PER_UNIT = 100;

/** The largest value of a grade field: a million units. The entry fields and the channels have the same limit. */
export const MAX_HUNDREDTHS = 100_000_000;

export class InvalidNumericInput extends Refusal {
  constructor(
    message: string,
    /** The text exactly as it was typed. */
    readonly input: string,
  ) {
    super(message);
  }
}

const TOO_MANY_DECIMALS = /^(-?[0-9]+\.[0-9]{2})[0-9]+$/;
const NUMBER = /^(-?)([0-9]+)(?:\.([0-9]{1,2}))?$/;

export function parseHundredths(
  raw: string,
  { field = 'value', allowNegative = false }: { field?: string; allowNegative?: boolean } = {},
): number {
  const refuse = (reason: string) => new InvalidNumericInput(`${field}: ${reason}`, raw);
  const typed = raw.trim();
  if (typed === '') throw refuse('nothing was entered');

  const cut = TOO_MANY_DECIMALS.exec(typed)?.[1];
  if (cut) throw refuse(`Orvane keeps two decimal places. Enter ${cut} or a shorter number.`);

  const [, sign, whole = '', decimals = ''] = NUMBER.exec(typed) ?? [];
  if (sign === undefined) throw refuse(`"${raw}" is not a number.`);

  const magnitude = BigInt(whole) * 100n + BigInt(decimals.padEnd(2, '0'));
  if (magnitude > BigInt(Number.MAX_SAFE_INTEGER)) throw refuse('that number is too large.');

  const value = sign && magnitude > 0n ? -Number(magnitude) : Number(magnitude);
  if (value < 0 && !allowNegative) throw refuse('cannot be negative.');
  if (Math.abs(value) > MAX_HUNDREDTHS) {
    throw refuse(
      `${formatHundredths(MAX_HUNDREDTHS)} is the largest number this field takes. Check the number.`,
    );
  }
  return value;
}

/** Writes a number as short as possible: 9.5, 10, 12.34. With `fixed`, always with two decimals. */
export function formatHundredths(value: number, { fixed = false }: { fixed?: boolean } = {}): string {
  const text = printHundredths(value);
  if (!fixed) return text.replace(/(\.\d)0$/, '$1');
  return text.includes('.') ? text : `${text}.00`;
}

/**
 * Writes points for documents and lists of scores: without decimals if they are whole, otherwise with two: 10, 9.50, 12.34.
 */
export function printHundredths(value: number): string {
  const magnitude = Math.abs(value);
  const whole = Math.floor(magnitude / HUNDREDTHS_PER_UNIT);
  const rest = magnitude % HUNDREDTHS_PER_UNIT;
  return `${value < 0 ? '-' : ''}${whole}${rest === 0 ? '' : `.${String(rest).padStart(2, '0')}`}`;
}

export const hundredthsToFraction = (value: number): Fraction => frac(value, HUNDREDTHS_PER_UNIT);

export const isValidHundredths = (value: unknown): value is number => Number.isSafeInteger(value);

/** Rounds an exact grade to the percent that is shown: to one decimal, half up (G7). Returns hundredths of a percent. */
export function proportionToDisplayedPercentHundredths(proportion: Fraction): number {
  if (isNegative(proportion)) {
    throw new Error('grade math: negative proportion is not defined by the rules');
  }
  return Number(roundHalfUpScaled(proportion, 1000)) * 10;
}

/** Writes 9000 as "90.0". */
export function formatPercentHundredths(value: number): string {
  const tenths = Math.floor(value / 10);
  return `${Math.floor(tenths / 10)}.${tenths % 10}`;
}
