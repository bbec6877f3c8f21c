import { Refusal } from '#shared/refusal';

export class GradebookError extends Refusal {}

export class IssuanceError extends Refusal {}
