export const SERVICE_KINDS = [
  'speech',
  'ot',
  'pt',
  'reading',
  'esl',
  'gifted',
  'counseling',
  'other',
] as const;
export type ServiceKind = (typeof SERVICE_KINDS)[number];

/** The names of the kinds, as the teacher reads them. */
export const SERVICE_LABELS: Record<ServiceKind, string> = {
  speech: 'Speech',
  ot: 'OT',
  pt: 'PT',
  reading: 'Reading',
  esl: 'ESL',
  gifted: 'Gifted',
  counseling: 'Counseling',
  other: 'Other',
};

export const EXCEPTION_KINDS = ['pause', 'cancel', 'move', 'alternate'] as const;
export type ExceptionKind = (typeof EXCEPTION_KINDS)[number];
