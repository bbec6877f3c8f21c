import { type ContactRecord, countedContacts } from '../family/staleness';
import { addDays, daysBetween } from '../time';
import { buildCard, type FiredRule, type InsightCard } from './cards';

/** Finds families who have not heard from the teacher about their own child for a while. */

export const STALE_DAYS = 42;
export const CONCERN_DAYS = 14;
export const GATE_WINDOW_DAYS = 60;
/** The share of the class whose families must have been contacted within `GATE_WINDOW_DAYS`. */
export const GATE_COVERAGE = 0.4;

export interface ContactInput {
  studentId: string;
  /** The contacts of the whole class. Those of one child must be in the order in which they happened. */
  records: readonly ContactRecord[];
  asOf: string;
  yearStart: string;
}

/** Whether the contact log is in regular use. If it is not, a gap in it means nothing. */
export function contactGateMet(
  sectionStudentIds: readonly string[],
  records: readonly ContactRecord[],
  asOf: string,
): boolean {
  const since = addDays(asOf, -GATE_WINDOW_DAYS);
  const covered = sectionStudentIds.filter((id) =>
    countedContacts(id, records, asOf).some(({ date }) => date >= since),
  );
  return covered.length > 0 && covered.length / sectionStudentIds.length >= GATE_COVERAGE;
}

export function contactStaleness({
  studentId,
  records,
  asOf,
  yearStart,
}: ContactInput): InsightCard | undefined {
  const last = countedContacts(studentId, records, asOf).at(-1);
  return buildCard(
    'contact',
    studentId,
    null,
    last ? [noContact(last, asOf), concernUnanswered(last, asOf)] : [neverThisYear(yearStart)],
  );
}

/**
 * The dates of this rule never change, so the card keeps its key. If the teacher dismisses the card, it stays hidden all
 * year.
 */
const neverThisYear = (yearStart: string): FiredRule => ({
  rule: 'zero-ytd',
  severity: 'medium',
  headline: 'No contact home yet this year',
  math: `No individualized contact recorded since the year began ${yearStart}`,
  from: yearStart,
  to: yearStart,
});

function noContact({ date }: ContactRecord, asOf: string): FiredRule | undefined {
  const days = daysBetween(date, asOf);
  if (days <= STALE_DAYS) return undefined;
  return {
    rule: 'no-contact',
    severity: 'low',
    headline: `No contact home in ${Math.floor(days / 7)} weeks`,
    math: `Last individualized contact ${date} (${days} days ago)`,
    from: date,
    to: addDays(date, STALE_DAYS),
  };
}

function concernUnanswered({ date, tone }: ContactRecord, asOf: string): FiredRule | undefined {
  const days = daysBetween(date, asOf);
  if (tone !== 'concern' || days < CONCERN_DAYS) return undefined;
  return {
    rule: 'concern-unanswered',
    severity: 'medium',
    headline: `A concern was raised ${days} days ago with nothing since`,
    math: `Last contact ${date}, tone: concern. No individualized contact after it.`,
    from: date,
    to: addDays(date, CONCERN_DAYS),
  };
}
