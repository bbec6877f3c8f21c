import type { ContactMethod, ContactTone, ContactTopic } from '../family/kinds';

export const APPOINTMENT_STATUSES = [
  'unscheduled',
  'scheduled',
  'held',
  'no-show',
  'rescheduled',
  'cancelled',
] as const;
export type AppointmentStatus = (typeof APPOINTMENT_STATUSES)[number];

export const MODALITIES = ['in-person', 'phone', 'video', 'other'] as const;
export type Modality = (typeof MODALITIES)[number];

export const MODALITY_LABEL: Readonly<Record<Modality, string>> = {
  'in-person': 'in person',
  phone: 'by phone',
  video: 'by video',
  other: 'by other arrangement',
};

export const INTERPRETER_STATES = ['none', 'requested', 'confirmed', 'declined'] as const;
export type InterpreterState = (typeof INTERPRETER_STATES)[number];

/** How a conference can end. */
export const CLOSING_STATUSES = ['held', 'no-show', 'cancelled', 'rescheduled'] as const;
export type ClosingStatus = (typeof CLOSING_STATUSES)[number];

/** When a conference was held, it is added to the contact log. These constants are the values for that entry. */
export const MODALITY_TO_METHOD: Readonly<Record<Modality, ContactMethod>> = {
  'in-person': 'in-person',
  phone: 'call',
  video: 'video',
  other: 'other',
};
export const CONFERENCE_DIRECTION = 'out';
export const CONFERENCE_TOPIC: ContactTopic = 'conference';
export const CONFERENCE_DEFAULT_TONE: ContactTone = 'neutral';
