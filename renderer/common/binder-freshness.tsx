import { IPC } from '#shared/ipc/channels';
import { dayOf } from '#shared/print/freshness';
import { invokeMain } from './client';
import { useAnswer, useSteady } from './load';
import { Notice } from './notice';

type BinderDocument =
  | { document: 'support-card'; studentId: string }
  | { document: 'pullout-sub' | 'pullout-teacher'; sectionId: string };

type BinderFreshnessProps = BinderDocument & {
  yearId: string;
  /** The screen raises it after every print or save, and after a change to what the document is printed from. */
  refresh: number;
};

/** Beside a document's print controls: the copy in somebody else's hands no longer says what the records say. */
export function BinderFreshnessNotice({ refresh, ...asked }: BinderFreshnessProps) {
  const answer = useAnswer(JSON.stringify([asked, refresh]), () => invokeMain(IPC.binderFreshness, asked));
  const known = useSteady(answer);
  if (!known) return <div className="awaited" />;
  const { stale, printedAt, reason } = known.freshness;
  // What nobody printed has no copy out there to be wrong.
  if (!stale || printedAt === null) return null;
  return (
    <div inert={!answer.data}>
      <Notice kind="warn">
        <b>{reason}</b> The copy you printed on {dayOf(printedAt)} does not say this.
      </Notice>
    </div>
  );
}
