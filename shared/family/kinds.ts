export const MEDICAL_KINDS = ['doctor', 'dentist', 'insurance', 'other'] as const;
export type MedicalKind = (typeof MEDICAL_KINDS)[number];

export const PATTERN_KINDS = ['uniform', 'per-weekday', 'alternating'] as const;
export type PatternKind = (typeof PATTERN_KINDS)[number];

export const DISMISSAL_METHODS = ['bus', 'pickup', 'walker', 'after-care', 'other'] as const;
export type DismissalMethod = (typeof DISMISSAL_METHODS)[number];

export const CONTACT_METHODS = [
  'call',
  'email',
  'text',
  'in-person',
  'video',
  'note-home',
  'app',
  'other',
] as const;
export type ContactMethod = (typeof CONTACT_METHODS)[number];

export const CONTACT_TONES = ['positive', 'neutral', 'concern'] as const;
export type ContactTone = (typeof CONTACT_TONES)[number];

export const CONTACT_TOPICS = [
  'academic',
  'behavior',
  'positive',
  'logistics',
  'health',
  'attendance',
  'conference',
] as const;
export type ContactTopic = (typeof CONTACT_TOPICS)[number];
