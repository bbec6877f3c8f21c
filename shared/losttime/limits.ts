import { isStoredDate } from '../year-rules';

/** What an entry and a range of days may be. A rule answers with the sentence the teacher reads, or with null. */

export const MIN_MINUTES = 1;
export const MAX_MINUTES = 600;

export const minutesFault = (minutes: number): string | null =>
  Number.isInteger(minutes) && minutes >= MIN_MINUTES && minutes <= MAX_MINUTES
    ? null
    : `A lost-time entry is between ${MIN_MINUTES} and ${MAX_MINUTES} minutes.`;

/** A slip in the year would otherwise ask for a bar for each week since the Romans. */
export function rangeFault(from: string, to: string): string | null {
  const real = [from, to].every((date) => isStoredDate(date) && date >= '1900' && date < '2200');
  if (!real) return 'Choose two dates between 1900 and 2199.';
  return to < from ? '“To” cannot be before “From”.' : null;
}
