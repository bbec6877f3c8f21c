import { Refusal } from '#shared/refusal';

export class ScheduleError extends Refusal {}

export class CalendarError extends Refusal {}
