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

export const EXCEPTION_KINDS = ['pause', 'cancel', 'move', 'alternate'] as const;
export type ExceptionKind = (typeof EXCEPTION_KINDS)[number];
