import { randomUUID } from 'node:crypto';
import type { InsightCard } from '#shared/insights/cards';
import { type OccurrenceRecord, type Suppression, snoozeUntil } from '#shared/insights/digest';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { InsightsError } from './error';

/** Which cards were seen, and what the teacher said to them. */

/** The dates only ever widen, so it does not matter in which order a class is looked at on several dates. */
export function recordOccurrences(
  db: Db,
  cards: readonly InsightCard[],
  { sectionId, yearId, asOf }: { sectionId: string; yearId: string; asOf: string },
): void {
  if (cards.length === 0) return;
  const record = sql(
    db,
    `INSERT INTO insight_occurrence
       (id, occurrence_key, detector, student_id, year_id, section_id, subject_id, severity, window_from, window_to,
        first_seen_on, last_seen_on, created_at, updated_at)
     VALUES (:id, :key, :detector, :studentId, :yearId, :sectionId, :subjectId, :severity, :from, :to,
             :asOf, :asOf, :now, :now)
     ON CONFLICT (occurrence_key) DO UPDATE
     SET first_seen_on = min(first_seen_on, :asOf), last_seen_on = max(last_seen_on, :asOf),
         severity = :severity, section_id = :sectionId, updated_at = :now`,
  );
  const now = nowIso();
  inTransaction(db, () => {
    for (const { rules: _, ...card } of cards)
      record.run({ ...card, id: randomUUID(), sectionId, yearId, asOf, now });
  });
}

/** The cards of a class that were seen on a date or after it, the latest first. */
export const ledgerForSection = (db: Db, sectionId: string, since: string): OccurrenceRecord[] =>
  sql<OccurrenceRecord>(
    db,
    `SELECT occurrence_key AS "key", detector, student_id AS studentId, subject_id AS subjectId, severity,
            window_from AS "from", window_to AS "to", first_seen_on AS firstSeenOn, last_seen_on AS lastSeenOn
     FROM insight_occurrence WHERE section_id = ? AND last_seen_on >= ? ORDER BY last_seen_on DESC, rowid`,
  ).all(sectionId, since);

export const readSuppressions = (db: Db, keys: string[]): Suppression[] =>
  sql<Suppression>(
    db,
    `SELECT occurrence_key AS "key", kind, snooze_until AS until, reason, created_at AS "at"
     FROM insight_dismissal WHERE occurrence_key IN (SELECT value FROM json_each(?))`,
  ).all(JSON.stringify(keys));

/** Only a card that was seen can be answered, while its school year is open. */
function requireOccurrence(db: Db, key: string): { studentId: string } {
  const occurrence = sql<{ studentId: string; yearId: string }>(
    db,
    'SELECT student_id AS studentId, year_id AS yearId FROM insight_occurrence WHERE occurrence_key = ?',
  ).get(key);
  if (!occurrence) throw new InsightsError('That insight is not one this app has shown.');
  assertYearOpen(db, occurrence.yearId);
  return occurrence;
}

/** The newest answer to a card is the only one. */
function writeDisposition(
  db: Db,
  { key, kind, reason = null, until = null }: Pick<Suppression, 'key' | 'kind'> & Partial<Suppression>,
): void {
  const { studentId } = requireOccurrence(db, key);
  sql(
    db,
    `INSERT INTO insight_dismissal (id, occurrence_key, student_id, kind, reason, snooze_until, created_at)
     VALUES (:id, :key, :studentId, :kind, :reason, :until, :now)
     ON CONFLICT (occurrence_key) DO UPDATE
     SET kind = :kind, reason = :reason, snooze_until = :until, created_at = :now`,
  ).run({ id: randomUUID(), key, studentId, kind, reason, until, now: nowIso() });
}

export const dismissInsight = (db: Db, key: string, reason?: string): void =>
  writeDisposition(db, { key, kind: 'dismissed', reason });

/** From the date of the digest that the teacher is looking at. Gives the date on which the card may show again. */
export function snoozeInsight(db: Db, key: string, asOf: string): string {
  const until = snoozeUntil(asOf);
  writeDisposition(db, { key, kind: 'snoozed', until });
  return until;
}

export function restoreInsight(db: Db, key: string): void {
  requireOccurrence(db, key);
  sql(db, 'DELETE FROM insight_dismissal WHERE occurrence_key = ?').run(key);
}
