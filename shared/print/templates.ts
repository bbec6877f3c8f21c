import type { EXPORT_MATRIX } from '../export/matrix';

/** Every document that can be printed or saved. */
export type TemplateId = Exclude<(typeof EXPORT_MATRIX)[number]['templateId'], `csv-${string}`>;

type Among<Some extends TemplateId> = Some;

/** Documents whose feature is still to come. A feature that is built takes its own off, and nothing is ever added. */
type TemplateToCome = Among<
  | 'attendance-letter'
  | 'attendance-summary'
  | 'incident-report'
  | 'behavior-summary'
  | 'lost-time-summary'
  | 'job-board'
  | 'group-print'
  | 'rotation-print'
  | 'seating-wall'
  | 'seating-sub'
  | 'emergency-sheet'
  | 'emergency-roster'
  | 'form-reminder'
  | 'form-outstanding'
  | 'conference-prep'
  | 'conference-prep-support-addendum'
  | 'conference-slip'
  | 'conference-day-schedule'
  | 'conference-signup'
  | 'support-card'
  | 'pullout-teacher'
  | 'pullout-sub'
  | 'sub-packet-cover'
  | 'sub-packet-schedule'
  | 'sub-packet-classlist'
  | 'sub-packet-safety'
  | 'sub-packet-procedures'
  | 'sub-packet-plan'
  | 'sub-packet-jobs'
  | 'sub-packet-attendance-grid'
  | 'sub-return-sheet'
  | 'emergency-kit'
  | 'report-card'
  | 'progress-report'
  | 'student-one-pager'
  | 'certificate'
  | 'roster-merge-nametag'
  | 'roster-merge-deskplate'
  | 'roster-merge-label'
  | 'roster-merge-checklist'
  | 'roster-merge-birthday'
  | 'money-collection'
  | 'deposit-record'
  | 'pd-log'
>;

/** Each of these has a builder in main and a template on the print page; the compiler names those that are missing. */
export type BuiltTemplate = Exclude<TemplateId, TemplateToCome>;
