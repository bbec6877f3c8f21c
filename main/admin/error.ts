import { Refusal } from '#shared/refusal';

export class TodoError extends Refusal {}
export class MoneyError extends Refusal {}
export class PdError extends Refusal {}
