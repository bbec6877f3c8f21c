import type { DetectorId, InsightSeverity } from '#shared/insights/cards';

export const SEVERITY_LABELS: Record<InsightSeverity, string> = {
  high: 'worth a look now',
  medium: 'worth a look',
  low: 'when you have a moment',
};

export const SEVERITY_PILLS: Record<InsightSeverity, string> = {
  high: 'tag danger',
  medium: 'tag warn',
  low: 'tag',
};

/** Such as "grade slide". */
export const detectorName = (detector: DetectorId): string => detector.replace('-', ' ');
