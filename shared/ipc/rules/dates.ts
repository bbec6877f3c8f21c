import { daysBetween, isValidTime } from '../../time';
import { isStoredDate } from '../../year-rules';
import { all, isSet, only, type Rule, telling } from './rule';
import { text } from './texts';

/** Accepts a day that exists in the calendar. Unlike `date`, does not check the length of the text first. */
export const realDate: Rule<string> = all(
  telling(
    { moment: true },
    only((value) => /^\d{4}-\d{2}-\d{2}$/.test(String(value)), '$ must be YYYY-MM-DD'),
  ),
  only<string>((value) => isStoredDate(String(value)), '$ is not a real date'),
);

export const date: Rule<string> = all(text(10), realDate);

/**
 * The rule for the later end of a range. It also checks whether the earlier end is a real date. The rule for the earlier end
 * accepts any short text, so that an end that is not a text is reported before a date that does not exist.
 */
export const rangeEnd = (from: string, complaint: string): Rule<string> =>
  telling(
    date.limits,
    (to, field, siblings) =>
      text(10)(to, field, siblings) ||
      realDate(siblings[from], from, siblings) ||
      realDate(to, field, siblings) ||
      (String(to) < String(siblings[from]) && complaint),
  );

/** Both ends are required, and may be the same day. */
export const dateRange = {
  from: text(10),
  to: rangeEnd('from', '"to" must not be before "from"'),
};

const MOST_DAYS = 62;

/** Limits a range whose days are computed one by one. Use it together with the rule for `to`. */
export const fewDays: Rule<unknown> = (to, _field, { from }) =>
  daysBetween(String(from), String(to)) > MOST_DAYS && `a range covers at most ${MOST_DAYS} days`;

/** Accepts a date or a time that is later than the one in the field `other`. */
export const later =
  (other: string, complaint: string): Rule<unknown> =>
  (value, _field, siblings) =>
    String(value) <= String(siblings[other]) && complaint;

const timeOfDay = telling(
  { moment: true },
  only<string>((value) => typeof value === 'string' && isValidTime(value), '$ must be a time like 09:15'),
);

export const time: Rule<string> = all(only(isSet, '$ is required'), timeOfDay);

/** The times of the schedule. Checks the length of the text first. */
export const clockTime: Rule<string> = all(text(16), timeOfDay);

/** Long enough for a time with a time zone, so that the complaint is about the zone and not about the length. */
const TIMESTAMP_MAX = 40;

export const timestamp: Rule<string> = all(
  text(TIMESTAMP_MAX),
  only(
    (value) => /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}$/.test(String(value)),
    '$ must be YYYY-MM-DDTHH:MM:SS, local time',
  ),
  (value, field, siblings) => realDate(String(value).slice(0, 10), field, siblings),
  only((value) => /T([01]\d|2[0-3]):[0-5]\d:[0-5]\d$/.test(String(value)), '$ is not a real time of day'),
);
