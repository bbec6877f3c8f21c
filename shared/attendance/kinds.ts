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
