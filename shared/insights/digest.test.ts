/*
 * Checks the sort order of cards, the effect of the teacher's answers and the sections of the
 * weekly review. Every date is counted from one fixed day, so the boundaries can be tested to the
 * day. The helpers build a card from little more than a student id, and the tests then compare
 * lists of those ids.
 */
import { expect, test } from 'vitest';
import { addDays } from '../time';
import { buildCard, type InsightCard, type InsightSeverity, sortCards } from './cards';
import { applySuppressions, mergeRecord, recordFor, snoozeUntil, weeklyReview } from './digest';

const TODAY = '2027-03-05';
const ago = (days: number) => addDays(TODAY, -days);

/**
 * Another `to` gives a card another key, as new evidence does, while `matterOf` still returns the
 * same text for it.
 */
const card = (studentId: string, severity: InsightSeverity = 'low', to = TODAY): InsightCard =>
  buildCard('contact', studentId, null, [
    { rule: 'no-contact', severity, headline: '', math: '', from: '2027-01-04', to },
  ]) as InsightCard;
const ids = (list: readonly { studentId: string }[]) => list.map(({ studentId }) => studentId);

test('the most urgent card comes first, then the latest', () => {
  const cards = [
    card('d'),
    card('c', 'high', ago(1)),
    card('e', 'medium'),
    card('b', 'high'),
    card('a', 'high'),
  ];
  expect(ids(sortCards(cards))).toEqual(['a', 'b', 'c', 'e', 'd']);
});

test('an answer hides its own card, and a snooze for two weeks', () => {
  const answer = { until: null, reason: null, at: '' };
  const answers = [
    { ...answer, key: card('ana').key, kind: 'dismissed' as const },
    { ...answer, key: card('ben').key, kind: 'snoozed' as const, until: snoozeUntil(TODAY) },
  ];
  const shown = (date: string, ana = card('ana')) =>
    ids(applySuppressions([ana, card('ben'), card('chloe')], answers, date).cards);
  // The check compares only with `until`, so an answer also hides its card when an earlier date is
  // opened.
  expect(shown(ago(30))).toEqual(['chloe']);
  expect(shown(addDays(TODAY, 13))).toEqual(['chloe']);
  // The snooze ends 14 days after `TODAY`, and `asOf < until` is strict: day 13 still hides the
  // card, day 14 shows it.
  expect(shown(addDays(TODAY, 14))).toEqual(['ben', 'chloe']);
  expect(shown(TODAY, card('ana', 'low', addDays(TODAY, 1)))).toEqual(['ana', 'chloe']);
});

test('the week has what is new, what stayed and what is over', () => {
  const seen = (of: InsightCard, first: number, last = 0) =>
    mergeRecord(recordFor(of, ago(first)), ago(last));
  expect(mergeRecord(seen(card('older'), 8, 2), ago(9))).toMatchObject({
    ...{ firstSeenOn: ago(9), lastSeenOn: ago(2) },
  });
  const view = {
    cards: [card('new'), card('this week'), card('older'), card('one more absence')],
    suppressed: [
      {
        card: card('hidden'),
        suppression: { key: '', kind: 'dismissed' as const, until: null, reason: null, at: '' },
      },
    ],
  };
  // The window starts at `ago(7)` and includes that day, so a card first seen 7 days ago is fresh
  // and one first seen 8 days ago is still open.
  const review = weeklyReview(
    view,
    [
      seen(card('this week'), 7),
      seen(card('older'), 8),
      seen(card('hidden'), 8),
      seen(card('over'), 20, 7),
      seen(card('over', 'low', ago(3)), 20, 2),
      seen(card('long over'), 20, 8),
      seen(card('one more absence', 'low', ago(3)), 20, 1),
    ],
    TODAY,
  );
  expect(ids(review.fresh)).toEqual(['new', 'this week', 'one more absence']);
  expect(ids(review.stillOpen)).toEqual(['older']);
  // Both records of `over` fall in the window but share one matter, so only the later one is kept.
  expect(review.cleared.map(({ studentId, lastSeenOn }) => [studentId, lastSeenOn])).toEqual([
    ['over', ago(2)],
  ]);
  expect(review).toMatchObject({ from: ago(7), to: TODAY, dismissed: view.suppressed });
});
