import { IPC } from '#shared/ipc/channels';
import { RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { asAttributes } from '../common/field-check';
import { useKeptText } from '../common/kept-text';
import { limitsOf } from '../common/limits';
import type { Folder } from './folder';

interface DayPlanProps extends Folder {
  /** The plan of this class and day, or undefined until it is known. */
  stored: string | undefined;
}

export function DayPlan({ yearId, sectionId, date, press: { press, say, answerFor }, stored }: DayPlanProps) {
  const place = `plan ${sectionId} ${date}`;
  const { justKept, attributes } = useKeptText({
    place,
    stored,
    isLong: true,
    keep: async (body, fault) => {
      if (fault) return say(place, fault);
      if (sectionId === undefined) return;
      const plan = { sectionId, yearId, targetDate: date, body };
      return press(place, () => invokeMain(IPC.subSavePlan, plan));
    },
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
