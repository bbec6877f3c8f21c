import { Activity, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { lastUnsaved } from './half-typed';

interface KeepUnsavedProps {
  /** The key of the place that is shown, such as a screen or a child. */
  at: string;
  /**
   * When this changes, as with a new school year, the unsaved text in all other places is dropped. The teacher keeps what
   * she has typed in the place that is shown.
   */
  era?: number;
  children: ReactNode;
}

interface Place {
  shown: ReactNode;
  /** The field that gets the focus when the teacher comes back. Only set if she left unsaved text. */
  goOnAt?: HTMLElement;
  /** The element around a place that is kept. */
  box?: HTMLElement | null;
  /** Part of the React key. A new number renders the place anew. */
  visit?: number;
}

/**
 * Shows one place at a time. If the teacher leaves unsaved text in a place, that place is kept. When she comes back, all is
 * as she left it, and the same field has the focus. Every other place is rendered anew.
 */
export function KeepUnsaved({ at, era = 0, children }: KeepUnsavedProps) {
  // In the order in which the places were left. The place on screen is the last one.
  const places = useRef(new Map<string, Place>()).current;
  const box = useRef<HTMLDivElement>(null);
  const lastEra = useRef(era);

  const left = [...places.keys()].at(-1);
  if (lastEra.current !== era) for (const key of places.keys()) if (key !== left) places.delete(key);
  lastEra.current = era;
  if (left !== undefined && left !== at) {
    // A place with a password field is never kept.
    const mayStay = !box.current?.querySelector('[type="password"]');
    const goOnAt = mayStay && box.current && lastUnsaved(box.current);
    const { shown, visit = 0 } = places.get(left) ?? {};
    if (goOnAt) places.set(left, { shown, visit, goOnAt, box: box.current });
    else places.delete(left);
    // Drops the kept places without unsaved text: what was still being saved when the teacher left may be saved by now.
    for (const [key, { box: hidden, visit = 0 }] of places) {
      if (!hidden || lastUnsaved(hidden)) continue;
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
      // Otherwise a field that is now hidden keeps the focus for a moment. Code that only moves the focus if no control has
      // it would then do nothing.
      const focused = document.activeElement;
      if (here?.contains(focused)) (focused as HTMLElement).blur();
    };
  }, [at]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only as she comes and goes.
  useEffect(() => {
    // Runs after the effects that focus the heading of a new place.
    queueMicrotask(() => {
      // If the teacher changed the place with a drop-down list or a date field, this leaves the focus there, because her
      // next key may choose again.
      if (!document.activeElement?.matches('select, [type="date"]')) goOnAt?.focus();
    });
  }, [at]);

  // The place on screen comes first in the document. Fields of two places can have the same id, and a search by id finds the
  // first one.
  return [...places].reverse().map(([key, { shown, visit = 0 }]) => (
    <Activity key={`${key} ${visit}`} mode={key === at ? 'visible' : 'hidden'}>
      <div className="keep-unsaved" data-at={key} ref={key === at ? box : undefined}>
        {shown}
      </div>
    </Activity>
  ));
}
