import { byText } from '../text/order';
import { effectiveOn } from '../time';
import type { Accommodation, SeatingSuggestion, SupportDesignation } from './replies';

/** Returns the accommodations in force on a date, as the teacher sees them. */
export const effectiveAccommodations = (items: readonly Accommodation[], date: string): Accommodation[] =>
  items.filter((item) => effectiveOn(item, date));

/**
 * Returns the accommodations that a substitute sees. This is a separate function, so that no argument can make it return
 * more.
 */
export const subRelevant = (items: readonly Accommodation[], date: string): Accommodation[] =>
  effectiveAccommodations(items, date).filter((item) => item.includeForSubs);

export const hasSupportMarker = (designationCount: number): boolean => designationCount > 0;

export function describeDesignation({
  kind,
  label,
  rtiTier,
}: Pick<SupportDesignation, 'kind' | 'label' | 'rtiTier'>): string {
  switch (kind) {
    case 'iep':
      return 'IEP';
    case '504':
      return '504';
    case 'rti':
      return `RTI tier ${rtiTier ?? '?'}`;
    case 'ell':
      return label ? `ELL (${label})` : 'ELL';
    case 'gifted':
      return 'Gifted';
    default:
      return label ?? 'Other';
  }
}

export function nextReviewOf(
  designations: readonly Pick<SupportDesignation, 'reviewDate' | 'renewalDate'>[],
): string | null {
  const dates = designations.flatMap(({ reviewDate, renewalDate }) => [reviewDate, renewalDate]);
  return dates.filter(Boolean).sort()[0] ?? null;
}

/** Sorts the soonest review first. Rows without a date come last. */
export function sortByNextReview<Row extends { nextReview: string | null }>(rows: readonly Row[]): Row[] {
  return rows.toSorted(({ nextReview: a }, { nextReview: b }) =>
    a === null || b === null ? Number(a === null) - Number(b === null) : byText(a, b),
  );
}

/** A phrase must start where a word starts, but the word may go on: "breaks" and "doorway" match, "upfront" does not. */
const SEATING_HINTS: [phrases: RegExp, kind: SeatingSuggestion['kind']][] = [
  [/\b(front|near the board|close to the (board|teacher)|preferential seating)/i, 'needs-front'],
  [/\b(hearing|vision|sight|see the board|lip.?read)/i, 'needs-front'],
  [/\b(aisle|movement break|get up|stand|fidget|leave (the )?(seat|room)|frequent break)/i, 'needs-aisle'],
  [/\b(door|exit|leave quietly|nurse|toilet|bathroom|medical)/i, 'needs-door'],
];

/** Reads seating accommodations only: a testing accommodation that mentions the board must not move a desk. */
export function seatingSuggestions(
  items: readonly Accommodation[],
  date: string,
): Omit<SeatingSuggestion, 'studentId' | 'name'>[] {
  return effectiveAccommodations(items, date)
    .filter(({ category }) => category === 'seating')
    .flatMap(({ id, detail }) => {
      const kinds = SEATING_HINTS.filter(([phrases]) => phrases.test(detail)).map(([, kind]) => kind);
      return [...new Set(kinds)].map((kind) => ({ accommodationId: id, kind, because: detail }));
    });
}
