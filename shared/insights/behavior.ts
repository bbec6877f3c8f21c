import type { BehaviorKind, BehaviorSeverity } from '../behavior/kinds';
import { byText } from '../text/order';
import { addDays } from '../time';
import { buildCard, type FiredRule, type InsightCard, spanOf } from './cards';

/** Finds children who have more incidents than they usually do. A child is never compared with the class. */

export const WINDOW_DAYS = 30;
export const BASELINE_DAYS = 60;
export const MINIMUM_IN_WINDOW = 3;

export interface BehaviorEvent {
  entryId: string;
  studentId: string;
  date: string;
  kind: BehaviorKind;
  severity: BehaviorSeverity | null;
}

export interface BehaviorInput {
  studentId: string;
  /** All entries of the school year that the child was involved in. */
  entries: readonly BehaviorEvent[];
  asOf: string;
}

export const incidentsOnly = (entries: readonly BehaviorEvent[]): BehaviorEvent[] =>
  entries.filter(({ kind }) => kind === 'incident');

/** Such as "2" or "1.5". */
export const formatRate = (value: number): string =>
  Number.isInteger(value) ? String(value) : value.toFixed(1);

export function behaviorShift({ studentId, entries, asOf }: BehaviorInput): InsightCard | undefined {
  const incidents = incidentsOnly(entries)
    .filter(({ date }) => date <= asOf)
    .sort((a, b) => byText(a.date, b.date));
  const since = addDays(asOf, -WINDOW_DAYS);
  return buildCard('behavior', studentId, null, [
    incidentSpike(incidents, since, asOf),
    firstOfficeReferral(incidents, since),
  ]);
}

function incidentSpike(
  incidents: readonly BehaviorEvent[],
  since: string,
  asOf: string,
): FiredRule | undefined {
  const recent = incidents.filter(({ date }) => date >= since);
  const baselineFrom = addDays(since, -BASELINE_DAYS);
  const before = incidents.filter(({ date }) => baselineFrom <= date && date < since).length;
  // The rule fires at twice the usual monthly rate, which is the number of incidents in the two months before.
  if (recent.length < MINIMUM_IN_WINDOW || recent.length < before) return undefined;
  const rate = formatRate(before / 2);
  return {
    rule: 'incident-spike',
    severity: 'medium',
    headline: `${recent.length} incidents in ${WINDOW_DAYS} days, against their own usual ${rate}`,
    math: `${recent.length} entries ${since}–${asOf}; ${before} in the ${BASELINE_DAYS} days before (${rate} a month). Their own baseline, not the class's.`,
    ...spanOf(recent.map(({ date }) => date)),
  };
}

/** Fires only if the year has one office referral so far, and that one is recent. */
function firstOfficeReferral(incidents: readonly BehaviorEvent[], since: string): FiredRule | undefined {
  const [first, second] = incidents.filter(({ severity }) => severity === 'office-referral');
  if (!first || second || first.date < since) return undefined;
  return {
    rule: 'first-office-referral',
    severity: 'high',
    headline: 'First office referral of the year',
    math: `Office referral on ${first.date}; no earlier referral on record.`,
    from: first.date,
    to: first.date,
  };
}
