import { Refusal } from '#shared/refusal';

export class LostTimeError extends Refusal {}
