/**
 * Dates as people read them. Most screens show a date as it is stored, `YYYY-MM-DD`; what differs is here.
 * The first four write as the teacher's own computer does, and take a stored time, a date or an instant.
 */

type Moment = Date | string;

/** A date without a time is that day here. Left to itself it would be midnight in Greenwich, here often the day before. */
const instantOf = (moment: Moment): Date =>
  new Date(typeof moment === 'string' && moment.length === 10 ? `${moment}T00:00` : moment);

/** "9/18/2026" */
export const shortDate = (moment: Moment): string => instantOf(moment).toLocaleDateString();

/** "9/18/2026, 2:05:00 PM" */
export const dateAndTime = (moment: Moment): string => instantOf(moment).toLocaleString();

/** "September 18, 2026"; empty for a text that is no date. */
export function longDate(moment: Moment): string {
  const instant = instantOf(moment);
  if (Number.isNaN(instant.getTime())) return '';
  return instant.toLocaleDateString(undefined, { year: 'numeric', month: 'long', day: 'numeric' });
}

/** "Friday, September 18, 2026" */
export const longDateWithWeekday = (moment: Moment): string =>
  instantOf(moment).toLocaleDateString(undefined, {
    weekday: 'long',
    year: 'numeric',
    month: 'long',
    day: 'numeric',
  });

const MONTHS = 'January February March April May June July August September October November December'.split(
  ' ',
);

/** "7 March" for the `MM-DD` of a birthday, and an empty text for anything else. */
export function monthDayText(monthAndDay: string | null | undefined): string {
  const [month = 0, day = 0] = (monthAndDay ?? '').split('-').map(Number);
  const name = MONTHS[month - 1];
  return name && day >= 1 ? `${day} ${name}` : '';
}

/** "18 September 2026" for a stored date. */
export const dayMonthYear = (date: string): string =>
  `${monthDayText(date.slice(5))} ${Number(date.slice(0, 4))}`;
