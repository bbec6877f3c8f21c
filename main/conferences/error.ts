/*
 * Gives conference code its own kind of Refusal to throw.
 */
import { Refusal } from '#shared/refusal';

export class ConferenceError extends Refusal {}
