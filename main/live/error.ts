/*
 * Gives refusals by the live functions a class of their own.
 */
import { Refusal } from '#shared/refusal';

export class LiveError extends Refusal {}
