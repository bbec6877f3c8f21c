import { Refusal } from '#shared/refusal';

export class AttendanceError extends Refusal {}

/** Thrown if another class takes the child's attendance on that day, or none does. */
export class NoAttendanceAuthority extends Refusal {}
