export const FORM_STATUSES = ['outstanding', 'returned', 'excused', 'n/a'] as const;
export type FormStatus = (typeof FORM_STATUSES)[number];

/** The status of a child who was never marked. */
export const DEFAULT_STATUS = 'outstanding' satisfies FormStatus;
