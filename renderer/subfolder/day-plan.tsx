import { useEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { limitsOf } from '../common/limits';
import type { Folder } from './folder';

/** The stored plan of this class and day, or undefined until it is known: nothing is written over an unknown one. */
interface DayPlanProps extends Folder {
  stored: string | undefined;
}

/** Kept when the box is left. What was typed belongs to its class and day until it is saved, whatever is chosen since. */
export function DayPlan({ yearId, sectionId, date, press: { press, answerFor }, stored }: DayPlanProps) {
  const place = `plan ${sectionId} ${date}`;
  const [typed, setTyped] = useState<Record<string, string | undefined>>({});
  const text = typed[place] ?? stored;

  const save = async () => {
    // An unchanged text would make the packet in the folder look out of date.
    if (sectionId === undefined || text === undefined || text === stored) return;
    const saved = await press(place, async () => {
      await invokeMain(IPC.subSavePlan, { sectionId, yearId, targetDate: date, body: text });
      return 'Plan saved.';
    });
    if (saved) setTyped((now) => (now[place] === text ? { ...now, [place]: undefined } : now));
  };
  useWhenLeft(save);

  return (
    <section className="card form day-plan">
      <h2>Today’s plan for {date}</h2>
      <textarea
        aria-label="Plan for the day"
        rows={5}
        readOnly={stored === undefined}
        maxLength={limitsOf(IPC.subSavePlan, 'body').longest}
        value={text ?? ''}
        onChange={(event) => setTyped({ ...typed, [place]: event.target.value })}
        onBlur={() => void save()}
      />
      <RefusalHint sentence={answerFor(place)} />
      <p className="hint">
        Files attached to students are not inside the packet. Print anything the substitute needs and lay it
        alongside.
      </p>
    </section>
  );
}

/** A box that goes with its screen or its window is left without a word to it. */
function useWhenLeft(save: () => Promise<void>) {
  const latest = useRef(save);
  latest.current = save;
  useEffect(() => {
    const leave = () => void latest.current();
    window.addEventListener('pagehide', leave);
    return () => {
      window.removeEventListener('pagehide', leave);
      leave();
    };
  }, []);
}
