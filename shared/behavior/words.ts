import type { BehaviorSeverity } from './kinds';

/** Texts for the severity and the time of an entry, on the screen and in print. */

export const BEHAVIOR_SEVERITY_WORDS: Record<BehaviorSeverity, string> = {
  minor: 'Minor',
  major: 'Major',
  'office-referral': 'Office referral',
};

/** Returns an unknown severity unchanged. */
export const severityWord = (severity: string): string =>
  Object.hasOwn(BEHAVIOR_SEVERITY_WORDS, severity)
    ? BEHAVIOR_SEVERITY_WORDS[severity as BehaviorSeverity]
    : severity;

/** "2026-10-14 at 09:05" */
export const occurredText = (moment: string): string =>
  moment.length < 16 ? moment : `${moment.slice(0, 10)} at ${moment.slice(11, 16)}`;
