export const GROUP_MODES = ['random', 'balanced', 'minimize-repeats'] as const;
export type GroupMode = (typeof GROUP_MODES)[number];

export const LEVELS = [1, 2, 3] as const;
export type Level = (typeof LEVELS)[number];

export const CONSTRAINT_KINDS = ['keep-apart', 'keep-together'] as const;
export type ConstraintKind = (typeof CONSTRAINT_KINDS)[number];

/** A child is skipped if not ready to answer. That does not count as participation. */
export const PICK_OUTCOMES = ['picked', 'skipped'] as const;
export type PickOutcome = (typeof PICK_OUTCOMES)[number];
