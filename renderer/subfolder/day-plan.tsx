import { useEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { asAttributes, typedFault } from '../common/field-check';
import { limitsOf } from '../common/limits';
import type { Folder } from './folder';

/** The stored plan of this class and day, or undefined until it is known: nothing is written over an unknown one. */
interface DayPlanProps extends Folder {
  stored: string | undefined;
}

/** Kept when the box is left. What was typed belongs to its class and day until it is saved, whatever is chosen since. */
export function DayPlan({ yearId, sectionId, date, press: { press, say, answerFor }, stored }: DayPlanProps) {
  const place = `plan ${sectionId} ${date}`;
  const [typed, setTyped] = useState<Record<string, string | undefined>>({});
  const [savedPlace, setSavedPlace] = useState<string | null>(null);
  const text = typed[place] ?? stored;
  const box = useRef<HTMLTextAreaElement>(null);

  const save = async () => {
    // An unchanged text would make the packet in the folder look out of date.
    if (sectionId === undefined || text === undefined || text === stored) return;
    const fault = box.current && typedFault(box.current);
    if (fault) return say(place, fault);
    const saved = await press(place, () =>
      invokeMain(IPC.subSavePlan, { sectionId, yearId, targetDate: date, body: text }),
    );
    if (!saved) return;
    setTyped((now) => (now[place] === text ? { ...now, [place]: undefined } : now));
    setSavedPlace(place);
  };
  useWhenLeft(place, save);

  return (
    <section className="card form day-plan">
      <div className="card-head">
        <h2>Today’s plan for {date}</h2>
        <span className="hint" role="status">
          {savedPlace === place && typed[place] === undefined && 'Plan saved.'}
        </span>
      </div>
      <textarea
        ref={box}
        aria-label="Plan for the day"
        rows={5}
        readOnly={stored === undefined}
        {...asAttributes(limitsOf(IPC.subSavePlan, 'body'))}
        value={text ?? ''}
        onChange={(event) => setTyped({ ...typed, [place]: event.target.value })}
        onBlur={() => (document.hasFocus() ? onceReleased(save) : void save())}
      />
      <RefusalHint sentence={answerFor(place)} />
      <p className="hint">
        Files attached to students are not inside the packet. Print anything the substitute needs and lay it
        alongside.
      </p>
    </section>
  );
}

/**
 * The press that led her out of the box is still on its way to a button, and what a saved plan changes above would move
 * that button from under it.
 */
function onceReleased(save: () => Promise<void>) {
  const waiting = new AbortController();
  const released = () => {
    waiting.abort();
    void save();
  };
  for (const event of ['pointerup', 'pointercancel', 'keyup'])
    window.addEventListener(event, released, { capture: true, signal: waiting.signal });
}

/** A box that goes with its screen, its window or, at midnight, its day is left without a word to it. */
function useWhenLeft(place: string, save: () => Promise<void>) {
  const latest = useRef(save);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is typed for a place is saved once that place goes.
  useEffect(() => {
    const leave = () => void latest.current();
    window.addEventListener('pagehide', leave);
    return () => {
      window.removeEventListener('pagehide', leave);
      leave();
    };
  }, [place]);
  // Only now: the place that goes is saved with what was typed there.
  useEffect(() => {
    latest.current = save;
  });
}
