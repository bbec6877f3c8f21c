import { Refusal } from '#shared/refusal';

export class SupportError extends Refusal {}
