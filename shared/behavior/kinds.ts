export const BEHAVIOR_KINDS = ['incident', 'positive'] as const;
export type BehaviorKind = (typeof BEHAVIOR_KINDS)[number];

export const BEHAVIOR_SEVERITIES = ['minor', 'major', 'office-referral'] as const;
export type BehaviorSeverity = (typeof BEHAVIOR_SEVERITIES)[number];
