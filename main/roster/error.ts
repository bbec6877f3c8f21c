import { Refusal } from '#shared/refusal';

export class RosterError extends Refusal {}
