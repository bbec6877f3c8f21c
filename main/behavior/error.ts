import type { PlainNameReport } from '#shared/behavior/replies';
import { Refusal } from '#shared/refusal';

export class BehaviorError extends Refusal {}

/** Thrown if another child's name is typed in a text, and the teacher has not accepted that. Nothing has been saved. */
export class UnconvertedNames extends BehaviorError {
  constructor(readonly reports: PlainNameReport[]) {
    const names = new Set(reports.flatMap(({ hits }) => hits.map(({ matched }) => matched)));
    super(
      `This entry names ${[...names].join(', ')} in plain text. Convert to a student reference so printed copies show initials — or save anyway, and Orvane will keep the text in your record but leave it out of every printed document.`,
    );
  }
}
