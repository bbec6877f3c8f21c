/** The details of a student that a screen may change. */
export const STUDENT_FIELDS = [
  'first_name',
  'last_name',
  'preferred_name',
  'pronunciation',
  'date_of_birth',
  'gender',
  'school_id',
  'notes_to_self',
  'photo_blob_id',
] as const;
export type StudentField = (typeof STUDENT_FIELDS)[number];

export const HEALTH_FLAG_TYPES = [
  'allergy',
  'medication',
  'condition',
  'emergency-plan',
  'evacuation-assistance',
  'other',
] as const;
export type HealthFlagType = (typeof HEALTH_FLAG_TYPES)[number];

/** How many children one list can add. */
export const MOST_IN_A_LIST = 2000;
