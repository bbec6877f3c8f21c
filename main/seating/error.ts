import { Refusal } from '#shared/refusal';
import type { SeatingClash } from '#shared/seating/replies';

export class SeatingStoreError extends Refusal {}

/** Refusals of the seat search, which does not use the database. */
export class SeatingError extends Refusal {}

/** Thrown if no arrangement meets all rules. `clashes` says which of them conflict. */
export class Unsatisfiable extends SeatingError {
  constructor(readonly clashes: SeatingClash[]) {
    super(clashes.map(({ message }) => message).join(' '));
  }
}
