import { Refusal } from '#shared/refusal';

export class InsightsError extends Refusal {}
