import { Refusal } from '#shared/refusal';

export class PulloutError extends Refusal {}
