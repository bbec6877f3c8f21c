export const DESIGNATION_KINDS = ['iep', '504', 'rti', 'ell', 'gifted', 'other'] as const;
export type DesignationKind = (typeof DESIGNATION_KINDS)[number];

export const RTI_TIERS = [1, 2, 3] as const;
export type RtiTier = (typeof RTI_TIERS)[number];

export const RTI_DECISIONS = ['continue', 'modify', 'exit', 'escalate'] as const;
export type RtiDecision = (typeof RTI_DECISIONS)[number];

export const ACCOMMODATION_CATEGORIES = [
  'seating',
  'testing',
  'assignments',
  'behavior',
  'communication',
  'medical',
  'other',
] as const;
export type AccommodationCategory = (typeof ACCOMMODATION_CATEGORIES)[number];
