import { daysBetween } from '../time';

/** Class jobs change every seven days, counted from the first day of the year: that week is 0. */
export const weekIndex = (yearStart: string, date: string) => Math.floor(daysBetween(yearStart, date) / 7);
