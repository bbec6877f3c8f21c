import type { BehaviorSeverity } from './kinds';

/** How an entry is put into words, on screen and on paper. */

export const BEHAVIOR_SEVERITY_WORDS: Record<BehaviorSeverity, string> = {
  minor: 'Minor',
  major: 'Major',
  'office-referral': 'Office referral',
};

/** What is not one of the three stays as it is. */
export const severityWord = (severity: string): string =>
  Object.hasOwn(BEHAVIOR_SEVERITY_WORDS, severity)
    ? BEHAVIOR_SEVERITY_WORDS[severity as BehaviorSeverity]
    : severity;

/** "2026-10-14 at 09:05" */
export const occurredText = (moment: string): string =>
  moment.length < 16 ? moment : `${moment.slice(0, 10)} at ${moment.slice(11, 16)}`;
