import { byLocale, byText } from '../text/order';
import { addDays } from '../time';
import { weekStart } from '../week';

/** What a range of days lost: by week or month, by category, and on its worst days. */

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
  /** Every week or month of the range by its first day, also those without an entry. */
  buckets: (Lost & { key: string })[];
  categories: (Lost & { categoryId: string | null; categoryName: string; percent: number })[];
  notableDays: (Lost & { date: string; categories: string[] })[];
}

export const NOTABLE_DAY_COUNT = 5;

export const UNCATEGORISED = 'Uncategorised';

/** What of an entry the totals are made from. */
export interface Counted {
  date: string;
  /** 0 while it runs. */
  minutes: number;
  categoryId: string | null;
  /** Empty without a category. */
  categoryName: string;
}

/** Whole minutes between two stored times, 0 where they make no sense. Read as UTC: no change of the clocks comes into it. */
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
  // No month is longer than 31 days, and none after it is skipped by them.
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

/** "45 min", "2 h", "1 h 25 min", on screen and on paper. */
export function formatMinutes(minutes: number): string {
  const hours = Math.floor(minutes / 60);
  const rest = minutes % 60;
  if (hours === 0) return `${rest} min`;
  return rest === 0 ? `${hours} h` : `${hours} h ${rest} min`;
}

export const countEntries = (count: number): string => `${count} ${count === 1 ? 'entry' : 'entries'}`;
