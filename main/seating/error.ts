import { Refusal } from '#shared/refusal';
import type { SeatingClash } from '#shared/seating/replies';

export class SeatingStoreError extends Refusal {}

/** Of the search for seats, which knows no database. */
export class SeatingError extends Refusal {}

/** No arrangement meets every rule, and these are the rules that clash. */
export class Unsatisfiable extends SeatingError {
  constructor(readonly clashes: SeatingClash[]) {
    super(clashes.map(({ message }) => message).join(' '));
  }
}
