/**
 * Formats dates for people. Most screens show a date as it is stored, `YYYY-MM-DD`: the exceptions are here.
 * The first four functions use the format of the teacher's computer. They take a stored time, a date or an instant.
 */

type Moment = Date | string;

/**
 * Reads a date without a time as that day in local time. `new Date` alone would read it as midnight UTC, which is still the
 * day before in America.
 */
const instantOf = (moment: Moment): Date =>
  new Date(typeof moment === 'string' && moment.length === 10 ? `${moment}T00:00` : moment);

/** Such as "9/18/2026". */
export const shortDate = (moment: Moment): string => instantOf(moment).toLocaleDateString();

/** Such as "9/18/2026, 2:05:00 PM". */
export const dateAndTime = (moment: Moment): string => instantOf(moment).toLocaleString();

/** Such as "September 18, 2026". Empty if the text is not a date. */
export function longDate(moment: Moment): string {
  const instant = instantOf(moment);
  if (Number.isNaN(instant.getTime())) return '';
  return instant.toLocaleDateString(undefined, { year: 'numeric', month: 'long', day: 'numeric' });
}

/** Such as "Friday, September 18, 2026". */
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

/** Such as "7 March", from the `MM-DD` of a birthday. Empty for any other text. */
export function monthDayText(monthAndDay: string | null | undefined): string {
  const [month = 0, day = 0] = (monthAndDay ?? '').split('-').map(Number);
  const name = MONTHS[month - 1];
  return name && day >= 1 ? `${day} ${name}` : '';
}

/** Such as "18 September 2026", from a stored date. */
export const dayMonthYear = (date: string): string =>
  `${monthDayText(date.slice(5))} ${Number(date.slice(0, 4))}`;
