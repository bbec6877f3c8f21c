import { byLocale } from '../text/order';
import type { CategoryTotal, DateRange, PdEntry, PdWindow, WindowProgress } from './replies';

/** Hours of professional development. From the typed text to the totals, they are counted in hundredths of an hour. */

export { formatHundredths as formatHours } from '../grades/units';

/** Returns the word that follows a number of hours, such as "hours" after "1.5". */
export const hoursWord = (hours: string): string => (hours === '1' ? 'hour' : 'hours');

/** The categories with which the teacher starts. */
export const DEFAULT_PD_CATEGORIES = ['Workshop', 'Course', 'Conference', 'In-service', 'Self-directed'];

/** Returns hundredths of an hour, or null if the text is not a number of hours. */
export function parseHours(typed: string): number | null {
  const [, whole, decimals = ''] = /^(\d{1,4})(?:\.(\d{1,2}))?$/.exec(typed.trim()) ?? [];
  return whole === undefined ? null : Number(whole) * 100 + Number(decimals.padEnd(2, '0'));
}

type Hours = Pick<PdEntry, 'date' | 'category' | 'hoursHundredths'>;

const within = (entries: readonly Hours[], { from, to }: DateRange) =>
  entries.filter(({ date }) => from <= date && date <= to);

export const hoursIn = (entries: readonly Hours[], range: DateRange): number =>
  within(entries, range).reduce((total, { hoursHundredths }) => total + hoursHundredths, 0);

/** Sorted by hours, the most first. */
export function byCategory(entries: readonly Hours[], range: DateRange): CategoryTotal[] {
  const totals = new Map<string, CategoryTotal>();
  for (const { category, hoursHundredths } of within(entries, range)) {
    const total = totals.get(category) ?? { category, hoursHundredths: 0, entries: 0 };
    total.hoursHundredths += hoursHundredths;
    total.entries += 1;
    totals.set(category, total);
  }
  return [...totals.values()].sort(
    (a, b) => b.hoursHundredths - a.hoursHundredths || byLocale(a.category, b.category),
  );
}

export function progressIn(
  entries: readonly Hours[],
  { label, from, to, targetHundredths }: Omit<PdWindow, 'id'>,
): WindowProgress {
  const doneHundredths = hoursIn(entries, { from, to });
  return {
    ...{ label, from, to, targetHundredths, doneHundredths },
    remainingHundredths: Math.max(0, targetHundredths - doneHundredths),
    percent: Math.min(100, Math.round((doneHundredths / targetHundredths) * 100)),
    met: doneHundredths >= targetHundredths,
  };
}
