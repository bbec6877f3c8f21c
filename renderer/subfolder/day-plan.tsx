import { IPC } from '#shared/ipc/channels';
import { appendText, useAutosave } from '../common/autosave';
import { RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { asAttributes } from '../common/field-check';
import { limitsOf } from '../common/limits';
import type { Folder } from './folder';

interface DayPlanProps extends Folder {
  /** The saved plan for this class and day, or undefined while it loads. */
  stored: string | undefined;
}

export function DayPlan({ yearId, sectionId, date, press: { press, say, answerFor }, stored }: DayPlanProps) {
  const place = `plan ${sectionId} ${date}`;
  const planOf = sectionId === undefined ? null : { sectionId, targetDate: date };
  const save = (body: () => string | Promise<string>) =>
    press(place, async () => {
      if (planOf) await invokeMain(IPC.subSavePlan, { ...planOf, yearId, body: await body() });
    });
  const { justKept, attributes } = useAutosave({
    place,
    stored,
    add:
      planOf &&
      ((words) =>
        save(async () => {
          const { plan } = await invokeMain(IPC.subPlan, planOf);
          return appendText(plan?.body ?? '', words);
        })),
    isLong: true,
    keep: async (body, fault) => (fault ? say(place, fault) : save(() => body)),
  });
  return (
    <section className="card form day-plan">
      <div className="card-head">
        <h2>Today’s plan for {date}</h2>
        <span className="hint" role="status">
          {justKept && 'Plan saved.'}
        </span>
      </div>
      <textarea
        aria-label="Plan for the day"
        rows={5}
        placeholder={
          stored === undefined
            ? undefined
            : `No plan is written for ${date}. The packet will print a labelled blank — a packet without a plan is a beautiful map with no destination.`
        }
        {...asAttributes(limitsOf(IPC.subSavePlan, 'body'))}
        {...attributes}
      />
      <RefusalHint sentence={answerFor(place)} />
      <p className="hint">
        Files attached to students are not inside the packet. Print anything the substitute needs and lay it
        alongside.
      </p>
    </section>
  );
}
