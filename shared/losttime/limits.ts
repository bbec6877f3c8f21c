import { isStoredDate } from '../year-rules';

/**
 * The limits for an entry and for a range of days. A function returns the sentence that the teacher reads, or null if all is
 * well.
 */

export const MIN_MINUTES = 1;
export const MAX_MINUTES = 600;

export const minutesFault = (minutes: number): string | null =>
  Number.isInteger(minutes) && minutes >= MIN_MINUTES && minutes <= MAX_MINUTES
    ? null
    : `A lost-time entry is between ${MIN_MINUTES} and ${MAX_MINUTES} minutes.`;

/** Without this check, a year mistyped as 0026 would give a chart with a bar for every week since then. */
export function rangeFault(from: string, to: string): string | null {
  const real = [from, to].every((date) => isStoredDate(date) && date >= '1900' && date < '2200');
  if (!real) return 'Choose two dates between 1900 and 2199.';
  return to < from ? '“To” cannot be before “From”.' : null;
}
