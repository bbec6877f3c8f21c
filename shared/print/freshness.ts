import { weekdayName } from '../week';

/*
 * A printed page stays with somebody else, and cannot follow when the records change. What the records said at the
 * print is compared with what they say now: an edit moves their latest change, a removal may only move their count.
 */

export interface InputSignature {
  /** The records by the name that a sentence gives them: "accommodations". */
  input: string;
  /** The latest change among them, as a stored time. */
  changedAt: string | null;
  /** How many there are, without those removed. */
  count: number;
  /** A sentence about it names no day: "cancellations changed Tuesday" would be read as the session's day. */
  undated?: boolean;
}

export interface PrintRecord {
  document: string;
  /** The date the page speaks for. */
  asOf: string;
  /** Finer than every other stored time, so that a reprint straight after a change clears its notice. */
  printedAt: string;
  /** By input. Older records have none, and are judged by the time alone. */
  counts: ReadonlyMap<string, number> | null;
}

export interface FreshnessReport {
  state: 'never-printed' | 'fresh' | 'stale-changed';
  stale: boolean;
  /** A finished sentence; empty when the printed page is still right. */
  reason: string;
  changed: string[];
  printedAt: string | null;
  asOf: string | null;
}

export function changedSince(
  print: Pick<PrintRecord, 'printedAt' | 'counts'>,
  signatures: readonly InputSignature[],
): string[] {
  return signatures
    .filter(({ input, changedAt, count }) => {
      const changedLater = changedAt !== null && changedAt > print.printedAt;
      return changedLater || (print.counts?.get(input) ?? count) !== count;
    })
    .map(({ input }) => input);
}

/** "The support card in the binder is out of date: accommodations changed today (and 2 more)." */
export function stalenessReason(
  lead: string,
  changed: readonly string[],
  signatures: readonly InputSignature[],
  print: Pick<PrintRecord, 'printedAt'>,
  today: string,
): string {
  const [first] = changed;
  const { changedAt, undated } = signatures.find(({ input }) => input === first) ?? {};
  // What only went missing has no day.
  const when =
    changedAt && changedAt > print.printedAt && !undated ? ` ${describeDay(changedAt, today)}` : '';
  const more = changed.length > 1 ? ` (and ${changed.length - 1} more)` : '';
  return `${lead}: ${first} changed${when}${more}.`;
}

/** Of a page whose print is later than whatever was changed after it. */
export const reasonWhileAhead = (lead: string): string =>
  `${lead}: the computer’s clock ran ahead when it was printed, so its records may have changed since.`;

export function describeDay(changedAt: string, today: string): string {
  const day = dayOf(changedAt);
  return day === today ? 'today' : weekdayName(day);
}

export const dayOf = (storedTime: string): string => storedTime.slice(0, 10);
