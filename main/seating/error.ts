import { Refusal } from '#shared/refusal';
import type { SeatingClash } from '#shared/seating/replies';

export class SeatingStoreError extends Refusal {}

/** No arrangement meets every rule, and these are the rules that clash. */
export class Unsatisfiable extends Refusal {
  constructor(readonly clashes: SeatingClash[]) {
    super(clashes.map(({ message }) => message).join(' '));
  }
}
