import { daysBetween } from '../time';

/** Class jobs change every seven days, counted from the first day of the school year. The first week is week 0. */
export const weekIndex = (yearStart: string, date: string) => Math.floor(daysBetween(yearStart, date) / 7);
