export const ATTENDANCE_REASONS = [
  'unverified',
  'illness',
  'medical',
  'family',
  'vacation',
  'school-business',
  'suspension',
  'other',
] as const;
export type AttendanceReason = (typeof ATTENDANCE_REASONS)[number];

export const REASON_LABELS: Record<AttendanceReason, string> = {
  unverified: 'Not yet verified',
  illness: 'Illness',
  medical: 'Medical appointment',
  family: 'Family',
  vacation: 'Vacation',
  'school-business': 'School business',
  suspension: 'Suspension',
  other: 'Other',
};

/** Whether each reason counts as excused. The teacher can decide otherwise in a single case. */
export type ReasonMapping = Record<AttendanceReason, boolean>;

export const DEFAULT_REASON_MAPPING: ReasonMapping = {
  unverified: false,
  illness: true,
  medical: true,
  family: false,
  vacation: false,
  'school-business': true,
  suspension: false,
  other: false,
};

export const defaultExcused = (
  reason: AttendanceReason,
  mapping: Partial<ReasonMapping> = DEFAULT_REASON_MAPPING,
): boolean => mapping[reason] ?? false;
