import { byLocale, byText } from '../text/order';
import { addDays } from '../time';
import { weekStart } from '../week';

/** Adds up the time lost in a range of days: by week or month, by category, and on the worst days. */

export type Grain = 'week' | 'month';

export interface Lost {
  minutes: number;
  entries: number;
}

export interface LostTimeTotals {
  from: string;
  to: string;
  grain: Grain;
  totalMinutes: number;
  totalEntries: number;
  /** Every week or month of the range, also those without an entry. `key` is its first day. */
  buckets: (Lost & { key: string })[];
  categories: (Lost & { categoryId: string | null; categoryName: string; percent: number })[];
  notableDays: (Lost & { date: string; categories: string[] })[];
}

export const NOTABLE_DAY_COUNT = 5;

export const UNCATEGORISED = 'Uncategorised';

/** The fields of an entry that the totals need. */
export interface Counted {
  date: string;
  /** 0 while the interruption is still running. */
  minutes: number;
  categoryId: string | null;
  /** Empty if the entry has no category. */
  categoryName: string;
}

/**
 * Returns the whole minutes between two stored times, or 0 if these make no sense. Both are read as UTC, so that a clock
 * change between them adds or removes nothing.
 */
export function minutesBetween(start: string, end: string): number {
  const minutes = Math.round((Date.parse(`${end}Z`) - Date.parse(`${start}Z`)) / 60_000);
  return Math.max(minutes || 0, 0);
}

export const monthStart = (date: string): string => `${date.slice(0, 7)}-01`;

export const bucketOf = (date: string, grain: Grain): string =>
  grain === 'week' ? weekStart(date) : monthStart(date);

export function bucketRange(from: string, to: string, grain: Grain): string[] {
  const keys: string[] = [];
  const last = bucketOf(to, grain);
  // 31 days after the first of a month is always in the next month.
  const step = grain === 'week' ? 7 : 31;
  for (let key = bucketOf(from, grain); key <= last; key = bucketOf(addDays(key, step), grain))
    keys.push(key);
  return keys;
}

export function summarize(
  entries: readonly Counted[],
  { from, to, grain }: { from: string; to: string; grain: Grain },
): LostTimeTotals {
  const inRange = entries.filter(({ date }) => from <= date && date <= to);
  const { minutes: totalMinutes, entries: totalEntries } = lostIn(inRange);
  const byBucket = grouped(inRange, ({ date }) => bucketOf(date, grain));

  return {
    ...{ from, to, grain, totalMinutes, totalEntries },
    buckets: bucketRange(from, to, grain).map((key) => ({ key, ...lostIn(byBucket.get(key)) })),
    categories: [...grouped(inRange, ({ categoryId }) => categoryId)]
      .map(([categoryId, filed]) => {
        const lost = lostIn(filed);
        const percent = totalMinutes === 0 ? 0 : Math.round((lost.minutes * 100) / totalMinutes);
        return { categoryId, categoryName: filed.map(nameOf)[0] ?? '', ...lost, percent };
      })
      .sort((a, b) => b.minutes - a.minutes || byLocale(a.categoryName, b.categoryName)),
    notableDays: [...grouped(inRange, ({ date }) => date)]
      .map(([date, ofDay]) => ({ date, ...lostIn(ofDay), categories: namesByMinutes(ofDay) }))
      .sort((a, b) => b.minutes - a.minutes || byText(a.date, b.date))
      .slice(0, NOTABLE_DAY_COUNT),
  };
}

const nameOf = ({ categoryName }: Counted) => categoryName || UNCATEGORISED;

const namesByMinutes = (entries: readonly Counted[]): string[] =>
  [...grouped(entries, nameOf)]
    .map(([name, filed]) => ({ name, ...lostIn(filed) }))
    .sort((a, b) => b.minutes - a.minutes || byLocale(a.name, b.name))
    .map(({ name }) => name);

const lostIn = (entries: readonly Counted[] = []): Lost => ({
  minutes: entries.reduce((sum, { minutes }) => sum + minutes, 0),
  entries: entries.length,
});

function grouped<Key>(entries: readonly Counted[], keyOf: (entry: Counted) => Key): Map<Key, Counted[]> {
  const groups = new Map<Key, Counted[]>();
  for (const entry of entries) {
    const key = keyOf(entry);
    const group = groups.get(key);
    if (group) group.push(entry);
    else groups.set(key, [entry]);
  }
  return groups;
}

/** Such as "45 min", "2 h" or "1 h 25 min". Used on screen and on paper. */
export function formatMinutes(minutes: number): string {
  const hours = Math.floor(minutes / 60);
  const rest = minutes % 60;
  if (hours === 0) return `${rest} min`;
  return rest === 0 ? `${hours} h` : `${hours} h ${rest} min`;
}

export const countEntries = (count: number): string => `${count} ${count === 1 ? 'entry' : 'entries'}`;
