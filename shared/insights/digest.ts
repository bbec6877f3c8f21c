import { byText } from '../text/order';
import { addDays } from '../time';
import { type DetectorId, type Evidence, type InsightCard, type InsightSeverity, sortCards } from './cards';

/** Hides the cards that the teacher has dismissed or snoozed, and sorts the cards of a week for the weekly review. */

export const SNOOZE_DAYS = 14;
export const REVIEW_WINDOW_DAYS = 7;

/**
 * The teacher's answer that hides the card with this key. It does not hide a card with new evidence, which has another key.
 */
export interface Suppression {
  key: string;
  kind: 'dismissed' | 'snoozed';
  /** The date on which a snoozed card may show again. */
  until: string | null;
  reason: string | null;
  /** When the teacher gave this answer. */
  at: string;
}

export interface SuppressedCard {
  card: InsightCard;
  suppression: Suppression;
}

export interface DigestView {
  cards: InsightCard[];
  suppressed: SuppressedCard[];
}

/**
 * A card that the teacher has seen. `firstSeenOn` and `lastSeenOn` are the dates for which she opened the insights, not the
 * days on which she did so.
 */
export interface OccurrenceRecord extends Evidence {
  key: string;
  detector: DetectorId;
  studentId: string;
  subjectId: string | null;
  severity: InsightSeverity;
  firstSeenOn: string;
  lastSeenOn: string;
}

/** Returns the record of a card that is seen for the first time. */
export function recordFor({ rules: _, ...card }: InsightCard, asOf: string): OccurrenceRecord {
  return { ...card, firstSeenOn: asOf, lastSeenOn: asOf };
}

/** Adds one more date on which the card was seen. An earlier date never changes `lastSeenOn`. */
export function mergeRecord(record: OccurrenceRecord, asOf: string): OccurrenceRecord {
  const dates = [record.firstSeenOn, record.lastSeenOn, asOf].sort(byText);
  return { ...record, firstSeenOn: dates[0] ?? asOf, lastSeenOn: dates.at(-1) ?? asOf };
}

export interface WeeklyReview extends Evidence {
  fresh: InsightCard[];
  stillOpen: InsightCard[];
  cleared: OccurrenceRecord[];
  dismissed: SuppressedCard[];
}

export const snoozeUntil = (asOf: string): string => addDays(asOf, SNOOZE_DAYS);

export const isSuppressed = ({ kind, until }: Suppression, asOf: string): boolean =>
  kind === 'dismissed' || (until !== null && asOf < until);

export function applySuppressions(
  cards: readonly InsightCard[],
  suppressions: readonly Suppression[],
  asOf: string,
): DigestView {
  const answers = new Map(
    suppressions
      .filter((suppression) => isSuppressed(suppression, asOf))
      .map((suppression) => [suppression.key, suppression]),
  );
  const visible: InsightCard[] = [];
  const suppressed: SuppressedCard[] = [];
  for (const card of cards) {
    const suppression = answers.get(card.key);
    if (suppression) suppressed.push({ card, suppression });
    else visible.push(card);
  }
  return { cards: sortCards(visible), suppressed };
}

/** Returns a key for what a card is about. It stays the same when the evidence changes. */
export const matterOf = ({ detector, studentId, subjectId }: InsightCard | OccurrenceRecord) =>
  [detector, studentId, subjectId].join('|');

export function weeklyReview(
  { cards, suppressed }: DigestView,
  ledger: readonly OccurrenceRecord[],
  asOf: string,
  windowDays = REVIEW_WINDOW_DAYS,
): WeeklyReview {
  const from = addDays(asOf, -windowDays);
  const firstSeen = new Map(ledger.map(({ key, firstSeenOn }) => [key, firstSeenOn]));
  const isFresh = ({ key }: InsightCard) => (firstSeen.get(key) ?? asOf) >= from;

  // One more absence replaces a card by a new one about the same matter. So a matter has cleared only if no card about it is
  // left.
  const listed = new Set([...cards, ...suppressed.map(({ card }) => card)].map(matterOf));
  const cleared = ledger
    .filter(({ lastSeenOn }) => lastSeenOn >= from)
    .sort((a, b) => byText(b.lastSeenOn, a.lastSeenOn))
    .filter((record) => {
      const isNew = !listed.has(matterOf(record));
      listed.add(matterOf(record));
      return isNew;
    });
  return {
    from,
    to: asOf,
    fresh: cards.filter(isFresh),
    stillOpen: cards.filter((card) => !isFresh(card)),
    cleared,
    dismissed: suppressed,
  };
}
