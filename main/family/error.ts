import { Refusal } from '#shared/refusal';

export class FamilyError extends Refusal {}
