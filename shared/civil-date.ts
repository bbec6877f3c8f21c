import { Refusal } from './refusal';

/** Computes with dates as `YYYY-MM-DD` text. Uses only integers, so no clock or time zone can shift a date. */

/** Thrown for a malformed date or a malformed schedule cycle. */
export class CycleError extends Refusal {}

/** Checks only the form of the date, not whether the day exists. */
export function civilParts(date: string): [year: number, month: number, day: number] {
  const match = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date);
  if (!match) throw new CycleError(`"${date}" is not a date (YYYY-MM-DD).`);
  return [Number(match[1]), Number(match[2]), Number(match[3])];
}

/** Pads the year as well: dates are compared as text, and a year that is only half typed is below 1000. */
export function civilDate(year: number, month: number, day: number): string {
  const pad = (value: number, digits: number) => String(value).padStart(digits, '0');
  return `${pad(year, 4)}-${pad(month, 2)}-${pad(day, 2)}`;
}

export function daysInMonth(year: number, month: number): number {
  if (month === 2) return (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0 ? 29 : 28;
  return [4, 6, 9, 11].includes(month) ? 30 : 31;
}

/** Returns 0 for Sunday to 6 for Saturday. Uses Sakamoto's method. */
export function weekdayOf(date: string): number {
  const [civilYear, month, day] = civilParts(date);
  const offset = [0, 3, 2, 5, 0, 3, 5, 1, 4, 6, 2, 4][month - 1] ?? 0;
  const year = month < 3 ? civilYear - 1 : civilYear;
  const sum = year + Math.floor(year / 4) - Math.floor(year / 100) + Math.floor(year / 400) + offset + day;
  return ((sum % 7) + 7) % 7;
}

export function nextDate(date: string): string {
  const [year, month, day] = civilParts(date);
  if (day < daysInMonth(year, month)) return civilDate(year, month, day + 1);
  return month < 12 ? civilDate(year, month + 1, 1) : civilDate(year + 1, 1, 1);
}

export function previousDate(date: string): string {
  const [year, month, day] = civilParts(date);
  if (day > 1) return civilDate(year, month, day - 1);
  return month > 1 ? civilDate(year, month - 1, daysInMonth(year, month - 1)) : civilDate(year - 1, 12, 31);
}

/** Yields every date from `from` to `to`, both included. */
export function* datesFrom(from: string, to: string): Generator<string> {
  let date = from;
  for (; date < to; date = nextDate(date)) yield date;
  if (date === to) yield date;
}
