import { Activity, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { lastLeft } from './half-typed';

interface ComesBackProps {
  /** Which place is shown: a screen, a child. */
  at: string;
  /** With another one, such as a new school year, all that was half typed elsewhere is gone. She types on where she is. */
  era?: number;
  children: ReactNode;
}

interface Place {
  shown: ReactNode;
  /** Where she goes on in a place that she left half typed, and the place itself. */
  goOnAt?: HTMLElement;
  box?: HTMLElement | null;
  /** Another one is drawn anew. */
  visit?: number;
}

/**
 * Shows one place at a time. One that she left with something half typed in it is as it was when she comes back, and she
 * goes on in the same field. Every other one is drawn anew.
 */
export function ComesBack({ at, era = 0, children }: ComesBackProps) {
  // The one on screen stands last.
  const places = useRef(new Map<string, Place>()).current;
  const box = useRef<HTMLDivElement>(null);
  const lastEra = useRef(era);

  const left = [...places.keys()].at(-1);
  if (lastEra.current !== era) for (const key of places.keys()) if (key !== left) places.delete(key);
  lastEra.current = era;
  if (left !== undefined && left !== at) {
    // A passphrase is never kept.
    const mayStay = !box.current?.querySelector('[type="password"]');
    const goOnAt = mayStay && box.current && lastLeft(box.current);
    const { shown, visit = 0 } = places.get(left) ?? {};
    if (goOnAt) places.set(left, { shown, visit, goOnAt, box: box.current });
    else places.delete(left);
    // What was on its way may have been saved since.
    for (const [key, { box: hidden, visit = 0 }] of places) {
      if (!hidden || lastLeft(hidden)) continue;
      if (key === at) places.set(key, { shown: null, visit: visit + 1 });
      else places.delete(key);
    }
  }
  const place = { ...places.get(at), shown: children };
  places.delete(at);
  places.set(at, place);

  const { goOnAt } = place;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only as she comes and goes.
  useLayoutEffect(() => {
    const here = box.current;
    return () => {
      // Out of sight it would keep the focus for a moment, and nobody else could see that it is free.
      const focused = document.activeElement;
      if (here?.contains(focused)) (focused as HTMLElement).blur();
    };
  }, [at]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only as she comes and goes.
  useEffect(() => {
    // After whoever puts the focus on the heading of what is new.
    queueMicrotask(() => {
      // A list of places keeps the focus, and so does a date: the next key leads on from there.
      if (!document.activeElement?.matches('select, [type="date"]')) goOnAt?.focus();
    });
  }, [at]);

  // What is on screen comes first: fields of two places can have the same id.
  return [...places].reverse().map(([key, { shown, visit = 0 }]) => (
    <Activity key={`${key} ${visit}`} mode={key === at ? 'visible' : 'hidden'}>
      <div className="comes-back" data-at={key} ref={key === at ? box : undefined}>
        {shown}
      </div>
    </Activity>
  ));
}
