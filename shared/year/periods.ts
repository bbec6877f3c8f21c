import type { GradingPeriod } from './replies';

/**
 * Returns the grading period of a date. Outside all periods, that is the last one that has begun, or the first one if none
 * has. `periods` have to be sorted by date, and may not share a day.
 */
export const periodOn = (periods: readonly GradingPeriod[], date: string): GradingPeriod | undefined =>
  periods.findLast(({ start_date }) => start_date <= date) ?? periods[0];
