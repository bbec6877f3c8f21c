import { Refusal } from '#shared/refusal';

export class AttendanceError extends Refusal {}

/** Another class takes this child's attendance on that day, or none does. */
export class NoAttendanceAuthority extends Refusal {}
