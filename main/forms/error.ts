/*
 * Gives refusals from the forms code a class of their own.
 */
import { Refusal } from '#shared/refusal';

export class FormsError extends Refusal {}
