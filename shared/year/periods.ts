import type { GradingPeriod } from './replies';

/** The grading period of a date, else the latest that has begun, else the first. They come in the order of time, and share no day. */
export const periodOn = (periods: readonly GradingPeriod[], date: string): GradingPeriod | undefined =>
  periods.findLast(({ start_date }) => start_date <= date) ?? periods[0];
