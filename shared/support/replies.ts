import type { AccommodationCategory, DesignationKind, RtiDecision, RtiTier } from './kinds';

export interface SupportDesignation {
  id: string;
  studentId: string;
  kind: DesignationKind;
  /** The name of an "other" designation, or the level of an ELL designation. */
  label: string | null;
  rtiTier: RtiTier | null;
  caseManager: string | null;
  provider: string | null;
  reviewDate: string | null;
  renewalDate: string | null;
  /** Never printed. */
  note: string | null;
}

export interface Accommodation {
  id: string;
  studentId: string;
  category: AccommodationCategory;
  detail: string;
  from: string;
  /** The first day on which the accommodation no longer applies. Null if it has no end. */
  until: string | null;
  includeForSubs: boolean;
}

export interface ServiceMinutes {
  id: string;
  label: string;
  minutesPerWeek: number;
  note: string | null;
}

export interface ProgressNote {
  id: string;
  notedOn: string;
  body: string;
}

export interface Intervention {
  id: string;
  name: string;
  target: string | null;
  startDate: string;
  frequency: string | null;
  decision: RtiDecision | null;
  decidedOn: string | null;
  notes: ProgressNote[];
}

export interface CaseloadEntry {
  studentId: string;
  name: string;
  sectionName: string;
  designations: SupportDesignation[];
  /** The number of accommodations in force today. */
  accommodationCount: number;
  nextReview: string | null;
}

export interface SeatingSuggestion {
  accommodationId: string;
  studentId: string;
  kind: 'needs-front' | 'needs-aisle' | 'needs-door';
  /** The accommodation in the teacher's own words. */
  because: string;
  name: string;
}

export interface SupportReplies {
  'support:designations': { designations: SupportDesignation[]; marker: boolean };
  'support:add-designation': { designation: SupportDesignation };
  'support:update-designation': { designation: SupportDesignation };
  'support:void-designation': { ok: true };
  'support:accommodations': { accommodations: Accommodation[] };
  'support:add-accommodation': { accommodation: Accommodation };
  'support:update-accommodation': { accommodation: Accommodation };
  'support:void-accommodation': { ok: true };
  'support:services': { services: ServiceMinutes[] };
  'support:set-service': { service: ServiceMinutes };
  'support:remove-service': { ok: true };
  'support:interventions': { interventions: Intervention[] };
  'support:add-intervention': { intervention: Intervention };
  'support:add-progress-note': { intervention: Intervention };
  'support:decide-intervention': { intervention: Intervention | undefined };
  'support:caseload': { caseload: CaseloadEntry[] };
  'support:seating-suggestions': { suggestions: SeatingSuggestion[] };
}
