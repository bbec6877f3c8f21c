export const CALENDAR_KINDS = ['school', 'holiday', 'half-day', 'no-school'] as const;
export type CalendarKind = (typeof CALENDAR_KINDS)[number];

export const EVENT_KINDS = [
  'assembly',
  'field-trip',
  'picture-day',
  'fire-drill',
  'deadline',
  'other',
] as const;
export type EventKind = (typeof EVENT_KINDS)[number];
