import type { DetectorId, InsightCard } from './cards';
import type { DigestView, WeeklyReview } from './digest';

interface Named {
  id: string;
  name: string;
}

/** Whether a class has enough on record for a detector to speak. */
export interface DetectorGate {
  detector: DetectorId;
  met: boolean;
  detail: string;
}

/** What moved in a class, as of a date. */
export interface InsightDigest extends DigestView {
  asOf: string;
  sectionId: string;
  gates: DetectorGate[];
  students: Named[];
  subjects: Named[];
}

export interface WeeklyReviewResult extends WeeklyReview {
  sectionId: string;
  /** The class, and those who have left it but are named by what cleared. */
  students: Named[];
  gates: DetectorGate[];
}

/** What moved for one child, in all classes together. */
export interface StudentInsights {
  studentId: string;
  asOf: string;
  cards: InsightCard[];
  suppressedCount: number;
  subjects: Named[];
}

/** What each channel of this feature answers. */
export interface InsightsReplies {
  'insights:digest': InsightDigest;
  'insights:weekly': WeeklyReviewResult;
  'insights:for-student': StudentInsights;
  'insights:dismiss': { ok: true };
  'insights:snooze': { until: string };
  'insights:restore': { ok: true };
}
