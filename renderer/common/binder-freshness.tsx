import { IPC } from '#shared/ipc/channels';
import { dayOf } from '#shared/print/freshness';
import { invokeMain } from './client';
import { useAnswer, useKeepPreviousData } from './load';

type BinderDocument =
  | { document: 'support-card'; studentId: string }
  | { document: 'pullout-sub' | 'pullout-teacher'; sectionId: string };

type BinderFreshnessProps = BinderDocument & {
  yearId: string;
  /**
   * The notice loads again when this number changes. The screen increases it after every print or save, and after every
   * change to the data in the document.
   */
  refresh: number;
};

/**
 * Warns that a printed copy, which somebody else may have, no longer matches the records. Pass this as the `note` of the
 * `ReasonLineToolbar` around the print buttons: there nothing moves when the warning comes or goes.
 */
export function BinderFreshnessNotice({ refresh, ...asked }: BinderFreshnessProps) {
  const copy = JSON.stringify(asked);
  const answer = useAnswer(`${copy} ${refresh}`, () => invokeMain(IPC.binderFreshness, asked));
  const freshness = useKeepPreviousData(answer, copy)?.freshness;
  // A document that was never printed has no copy that could be out of date.
  if (!freshness?.stale || freshness.printedAt === null) return null;
  return (
    <span className="reason">
      <b>{freshness.reason}</b> The copy you printed on {dayOf(freshness.printedAt)} does not say this.
    </span>
  );
}
