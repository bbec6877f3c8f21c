/*
 * Defines two refusal types that `instanceof` can tell apart.
 */
import { Refusal } from '#shared/refusal';

export class GroupsError extends Refusal {}

export class GroupError extends Refusal {}
