import type { DetectorId, InsightCard } from './cards';
import type { DigestView, WeeklyReview } from './digest';

interface Named {
  id: string;
  name: string;
}

/** Whether a class has enough records for a detector to work. */
export interface DetectorGate {
  detector: DetectorId;
  met: boolean;
  detail: string;
}

/** The insights for a class, as of a date. */
export interface InsightDigest extends DigestView {
  asOf: string;
  sectionId: string;
  gates: DetectorGate[];
  students: Named[];
  subjects: Named[];
}

export interface WeeklyReviewResult extends WeeklyReview {
  sectionId: string;
  /** The children of the class, and those who have left it but are named in `cleared`. */
  students: Named[];
  gates: DetectorGate[];
}

/** The insights for one child, from all classes together. */
export interface StudentInsights {
  studentId: string;
  asOf: string;
  cards: InsightCard[];
  suppressedCount: number;
  subjects: Named[];
}

/** The reply of each channel. */
export interface InsightsReplies {
  'insights:digest': InsightDigest;
  'insights:weekly': WeeklyReviewResult;
  'insights:for-student': StudentInsights;
  'insights:dismiss': { ok: true };
  'insights:snooze': { until: string };
  'insights:restore': { ok: true };
}
