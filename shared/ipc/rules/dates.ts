import { daysBetween, isValidTime } from '../../time';
import { isStoredDate } from '../../year-rules';
import { all, isSet, only, type Rule, telling } from './rule';
import { text } from './texts';

/** A real day, when the length of the text is no matter. */
export const realDate: Rule<string> = all(
  telling(
    { moment: true },
    only((value) => /^\d{4}-\d{2}-\d{2}$/.test(String(value)), '$ must be YYYY-MM-DD'),
  ),
  only<string>((value) => isStoredDate(String(value)), '$ is not a real date'),
);

export const date: Rule<string> = all(text(10), realDate);

/** Both ends of a range must be texts before either is read as a date. This is the later end. */
export const rangeEnd = (from: string, complaint: string): Rule<string> =>
  telling(
    date.limits,
    (to, field, siblings) =>
      text(10)(to, field, siblings) ||
      realDate(siblings[from], from, siblings) ||
      realDate(to, field, siblings) ||
      (String(to) < String(siblings[from]) && complaint),
  );

/** `from` and `to`, both needed; one day may be the whole range. */
export const dateRange = {
  from: text(10),
  to: rangeEnd('from', '"to" must not be before "from"'),
};

const MOST_DAYS = 62;

/** Goes with the end of a range that is worked out day by day. */
export const fewDays: Rule<unknown> = (to, _field, { from }) =>
  daysBetween(String(from), String(to)) > MOST_DAYS && `a range covers at most ${MOST_DAYS} days`;

/** A date or a time that comes after the one in another field. */
export const later =
  (other: string, complaint: string): Rule<unknown> =>
  (value, _field, siblings) =>
    String(value) <= String(siblings[other]) && complaint;

const timeOfDay = telling(
  { moment: true },
  only<string>((value) => typeof value === 'string' && isValidTime(value), '$ must be a time like 09:15'),
);

export const time: Rule<string> = all(only(isSet, '$ is required'), timeOfDay);

/** The schedule's times, whose length is looked at first. */
export const clockTime: Rule<string> = all(text(16), timeOfDay);

/** Generous, so that a time with a zone is refused for the zone. */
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
