export const MODALITIES = ['in-person', 'phone', 'video', 'other'] as const;
export type Modality = (typeof MODALITIES)[number];

export const INTERPRETER_STATES = ['none', 'requested', 'confirmed', 'declined'] as const;
export type InterpreterState = (typeof INTERPRETER_STATES)[number];

/** How a conference can end. */
export const CLOSING_STATUSES = ['held', 'no-show', 'cancelled', 'rescheduled'] as const;
export type ClosingStatus = (typeof CLOSING_STATUSES)[number];
