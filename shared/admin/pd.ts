import { byLocale } from '../text/order';
import type { CategoryTotal, DateRange, PdEntry, PdWindow, WindowProgress } from './replies';

/** Hours of professional development, in hundredths of an hour from the first keystroke to the last total. */

export { formatHundredths as formatHours } from '../grades/units';

/** What stands after them. */
export const hoursWord = (hours: string): string => (hours === '1' ? 'hour' : 'hours');

/** What she is offered on the first day. */
export const DEFAULT_PD_CATEGORIES = ['Workshop', 'Course', 'Conference', 'In-service', 'Self-directed'];

/** Null for a text that is no number of hours. */
export function parseHours(typed: string): number | null {
  const [, whole, decimals = ''] = /^(\d{1,4})(?:\.(\d{1,2}))?$/.exec(typed.trim()) ?? [];
  return whole === undefined ? null : Number(whole) * 100 + Number(decimals.padEnd(2, '0'));
}

type Hours = Pick<PdEntry, 'date' | 'category' | 'hoursHundredths'>;

const within = (entries: readonly Hours[], { from, to }: DateRange) =>
  entries.filter(({ date }) => from <= date && date <= to);

export const hoursIn = (entries: readonly Hours[], range: DateRange): number =>
  within(entries, range).reduce((total, { hoursHundredths }) => total + hoursHundredths, 0);

/** Most hours first. */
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
