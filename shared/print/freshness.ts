import { weekdayName } from '../week';

/*
 * Finds out whether a printed page that somebody else keeps is out of date. Compares the records with their state at the
 * time of printing: when they last changed, and how many there were. After a removal, only their number may be different.
 */

export interface InputSignature {
  /** The name of these records in the notice to the teacher, such as "accommodations". */
  input: string;
  /** When one of these records last changed, as a stored time. */
  changedAt: string | null;
  /** How many of these records there are, without the removed ones. */
  count: number;
  /**
   * If true, the notice does not say on which day the records changed: in "cancellations changed Tuesday", Tuesday would be
   * read as the day of the session.
   */
  undated?: boolean;
}

export interface PrintRecord {
  document: string;
  /** The date that the page describes. */
  asOf: string;
  /**
   * Has milliseconds, unlike other stored times. So a page that is reprinted right after a change counts as printed later,
   * and the notice disappears.
   */
  printedAt: string;
  /** How many records each input had at the print. Null for old prints, for which only the time is compared. */
  counts: ReadonlyMap<string, number> | null;
}

export interface FreshnessReport {
  state: 'never-printed' | 'fresh' | 'stale-changed';
  stale: boolean;
  /** A full sentence for the teacher. Empty if the printed page is up to date. */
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

/** Returns for example "The support card in the binder is out of date: accommodations changed today (and 2 more)." */
export function stalenessReason(
  lead: string,
  changed: readonly string[],
  signatures: readonly InputSignature[],
  print: Pick<PrintRecord, 'printedAt'>,
  today: string,
): string {
  const [first] = changed;
  const { changedAt, undated } = signatures.find(({ input }) => input === first) ?? {};
  // If records were only removed, the day is unknown.
  const when =
    changedAt && changedAt > print.printedAt && !undated ? ` ${describeDay(changedAt, today)}` : '';
  const more = changed.length > 1 ? ` (and ${changed.length - 1} more)` : '';
  return `${lead}: ${first} changed${when}${more}.`;
}

/** For a page that was printed while the computer's clock was ahead. Later changes seem older than that print. */
export const reasonWhileAhead = (lead: string): string =>
  `${lead}: the computer’s clock ran ahead when it was printed, so its records may have changed since.`;

export function describeDay(changedAt: string, today: string): string {
  const day = dayOf(changedAt);
  return day === today ? 'today' : weekdayName(day);
}

export const dayOf = (storedTime: string): string => storedTime.slice(0, 10);
