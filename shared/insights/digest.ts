import { byText } from '../text/order';
import { addDays } from '../time';
import { type DetectorId, type Evidence, type InsightCard, type InsightSeverity, sortCards } from './cards';

/** What the teacher's answers do to the cards of a date, and how a week of cards is looked back on. */

export const SNOOZE_DAYS = 14;
export const REVIEW_WINDOW_DAYS = 7;

/** The teacher's answer that holds for the card of this key. New evidence shows again. */
export interface Suppression {
  key: string;
  kind: 'dismissed' | 'snoozed';
  /** The date on which a snoozed card may show again. */
  until: string | null;
  reason: string | null;
  /** When she gave it. */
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

/** A card that was seen, with the earliest and the latest date for which it was. */
export interface OccurrenceRecord extends Evidence {
  key: string;
  detector: DetectorId;
  studentId: string;
  subjectId: string | null;
  severity: InsightSeverity;
  firstSeenOn: string;
  lastSeenOn: string;
}

/** What is kept of a card that is seen for the first time. */
export function recordFor({ rules: _, ...card }: InsightCard, asOf: string): OccurrenceRecord {
  return { ...card, firstSeenOn: asOf, lastSeenOn: asOf };
}

/** Seen on one more date. A look back never makes it seem gone earlier. */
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

/** What a card is about, whatever the evidence is today. */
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

  // One more absence makes another card of the same matter. It has cleared only when no card is left of it.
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
