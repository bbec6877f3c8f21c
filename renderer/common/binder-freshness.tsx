import { IPC } from '#shared/ipc/channels';
import { dayOf } from '#shared/print/freshness';
import { invokeMain } from './client';
import { useAnswer, useSteady } from './load';

type BinderDocument =
  | { document: 'support-card'; studentId: string }
  | { document: 'pullout-sub' | 'pullout-teacher'; sectionId: string };

type BinderFreshnessProps = BinderDocument & {
  yearId: string;
  /** The screen raises it after every print or save, and after a change to what the document is printed from. */
  refresh: number;
};

/**
 * The copy in somebody else's hands no longer says what the records say. It comes and goes with each change to them, so it
 * stands in the line under the document's print controls: the `note` of their `ReasonLineToolbar`.
 */
export function BinderFreshnessNotice({ refresh, ...asked }: BinderFreshnessProps) {
  const copy = JSON.stringify(asked);
  const answer = useAnswer(`${copy} ${refresh}`, () => invokeMain(IPC.binderFreshness, asked));
  const freshness = useSteady(answer, copy)?.freshness;
  // What nobody printed has no copy out there to be wrong.
  if (!freshness?.stale || freshness.printedAt === null) return null;
  return (
    <span className="reason">
      <b>{freshness.reason}</b> The copy you printed on {dayOf(freshness.printedAt)} does not say this.
    </span>
  );
}
