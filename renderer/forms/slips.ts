import type { BatchResult } from '#shared/documents/batch';
import type { Completion } from '#shared/forms/replies';
import type { Destination } from '../common/documents';

/** Why there are no reminder slips to make, or null. */
export function noSlipsReason({ applicable, outstanding }: Completion): string | null {
  if (applicable === 0) return 'This form applies to nobody yet, so there are no slips to make.';
  return outstanding === 0 ? 'Everyone has returned this one — there is nobody left to chase.' : null;
}

/** What became of them. */
export function slipsSentence(
  kind: Destination,
  {
    delivered,
    delivery,
    savedTo,
    failureReason,
  }: Pick<BatchResult, 'delivered' | 'delivery' | 'savedTo' | 'failureReason'>,
): string {
  if (delivered && kind === 'save')
    return `Reminder slips saved as one document to ${savedTo ?? 'the file you chose'}.`;
  if (delivered)
    return 'Reminder slips sent to the printer as one document. Orvane cannot tell whether they came out — check the printer.';
  // They went out, but not all of them are whole.
  if (failureReason && (savedTo || delivery?.printed)) return failureReason;
  return kind === 'save'
    ? `Not saved: ${failureReason ?? 'nothing was written.'}`
    : `Not printed: ${failureReason ?? 'the printer refused the job.'}`;
}
