import { byText } from '../text/order';

/*
 * An insight card says what changed for one child, and shows the figures behind it. It holds ids, never names. No rule here
 * or in the detectors reads the clock, so the same records always give the same cards.
 */

export type InsightSeverity = 'high' | 'medium' | 'low';

const RANKS: Record<InsightSeverity, number> = { high: 0, medium: 1, low: 2 };

export const severityRank = (severity: InsightSeverity): number => RANKS[severity];

/** The more urgent of the two. */
export const maxSeverity = (a: InsightSeverity, b: InsightSeverity): InsightSeverity =>
  severityRank(b) < severityRank(a) ? b : a;

export const ACTIVE_DETECTORS = ['grade-slide', 'missing-work', 'attendance', 'contact', 'behavior'] as const;
export type DetectorId = (typeof ACTIVE_DETECTORS)[number];

export const isActiveDetector = (id: string): id is DetectorId =>
  (ACTIVE_DETECTORS as readonly string[]).includes(id);

export interface ParkedDetector {
  number: number;
  name: string;
  why: string;
}

const CHANCE =
  'In a class of real size, a fixed count of picks cannot tell an overlooked child from chance. It needs a statistical model that was tested on real classes.';

/** Detectors that were considered but do not run. The records that they would read are kept anyway. */
export const PARKED_DETECTORS: readonly ParkedDetector[] = [
  { number: 4, name: 'participation-gap', why: CHANCE },
  {
    number: 5,
    name: 'repeat-grouping',
    why: 'Groups such as book clubs are used again by choice, and no threshold tells that from an accident.',
  },
  {
    number: 8,
    name: 'seating-fixture',
    why: 'Where a child sat is for people to read. A number alone does not say why a seat stayed the same.',
  },
  { number: 9, name: 'invisible-kid', why: CHANCE },
];

type InsightRule =
  | 'period-drop'
  | 'rolling-decline'
  | 'newly-missing'
  | 'streak-after-clean'
  | 'unexcused-absences'
  | 'tardies'
  | 'same-weekday'
  | 'incident-spike'
  | 'first-office-referral'
  | 'zero-ytd'
  | 'no-contact'
  | 'concern-unanswered';

/** The dates of the first and the last piece of evidence. */
export interface Evidence {
  from: string;
  to: string;
}

export interface FiredRule extends Evidence {
  rule: InsightRule;
  severity: InsightSeverity;
  headline: string;
  /** The figures behind the headline, so that the teacher can check them against her records. */
  math: string;
}

export interface InsightCard extends Evidence {
  /** Two cards with the same key are the same card. */
  key: string;
  detector: DetectorId;
  studentId: string;
  /** Null for every detector except `grade-slide`. */
  subjectId: string | null;
  severity: InsightSeverity;
  /** At least one. */
  rules: FiredRule[];
}

/**
 * Uses the dates of the evidence, not today’s date. So the same records give the same key on a later day, and new evidence
 * gives a new key.
 */
export const insightOccurrenceKey = (
  detector: DetectorId,
  studentId: string,
  subjectId: string | null,
  from: string,
  to: string,
): string => [detector, studentId, subjectId ?? '', from, to].join('|');

/** Puts all rules that fired for a child into one card. Returns undefined if none did. */
export function buildCard(
  detector: DetectorId,
  studentId: string,
  subjectId: string | null,
  found: readonly (FiredRule | undefined)[],
): InsightCard | undefined {
  const rules = found.filter((rule) => rule !== undefined);
  if (rules.length === 0) return undefined;
  const { from } = spanOf(rules.map((rule) => rule.from));
  const { to } = spanOf(rules.map((rule) => rule.to));
  return {
    key: insightOccurrenceKey(detector, studentId, subjectId, from, to),
    detector,
    studentId,
    subjectId,
    severity: rules.map(({ severity }) => severity).reduce(maxSeverity, 'low'),
    from,
    to,
    rules,
  };
}

/** Returns the earliest and the latest of these dates. */
export function spanOf(dates: readonly string[]): Evidence {
  const sorted = dates.toSorted(byText);
  return { from: sorted[0] ?? '', to: sorted.at(-1) ?? '' };
}

/** Sorts the most urgent cards first. Of equally urgent ones, the card with the latest evidence comes first. */
export const sortCards = (cards: readonly InsightCard[]): InsightCard[] =>
  cards.toSorted(
    (a, b) =>
      severityRank(a.severity) - severityRank(b.severity) || byText(b.to, a.to) || byText(a.key, b.key),
  );
