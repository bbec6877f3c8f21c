import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { carry } from './carry';

export interface Moving<Place> {
  /** The thing that was picked up and waits for its place. */
  held: string | null;
  /** One is on its way with the pointer. */
  dragging: boolean;
  /** Picks it up, or lets go of it when it is the one that is held. */
  hold: (thing: string) => void;
  /** Moves the held thing here. Says whether there was one. */
  putDown: (place: Place) => boolean;
  /** What makes a button of a thing that can be moved: it is dragged, or pressed and then put down. */
  thing: (id: string) => {
    'data-thing': string;
    'aria-pressed': boolean;
    onClick: () => void;
    onKeyDown: (event: KeyboardEvent) => void;
    onPointerDown: (event: PointerEvent<HTMLElement>) => void;
  };
  /** What makes a place of an element: things can be dropped on it, and it shows that while one is on its way. */
  place: (place: Place) => {
    'data-open': true | undefined;
    onKeyDown: (event: KeyboardEvent) => void;
    onPointerUp: (event: PointerEvent) => void;
  };
}

/**
 * Things that go to places, by pointer and equally by keyboard. `move` does it and is told of what was
 * dropped where it already is. With `numbered`, the keys 1 to 9 put the held thing into these places. Escape lets go.
 */
export function useMoving<Place>(
  move: (thing: string, place: Place) => void,
  numbered: readonly Place[] = [],
): Moving<Place> {
  const [held, setHeld] = useState<string | null>(null);
  const [dragged, setDragged] = useState<{ thing: string; pointerId: number } | null>(null);
  const follow = useFocusOnMoved();

  const take = (thing: string, place: Place) => {
    setHeld(null);
    setDragged(null);
    follow(thing);
    move(thing, place);
  };
  const hold = (thing: string) => setHeld(held === thing ? null : thing);
  const letGo = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || held === null) return;
    event.stopPropagation();
    setHeld(null);
  };
  const putDown = (place: Place) => {
    if (held === null) return false;
    take(held, place);
    return true;
  };

  return {
    held,
    dragging: dragged !== null,
    hold,
    putDown,
    thing: (id) => ({
      'data-thing': id,
      'aria-pressed': held === id,
      onClick: () => hold(id),
      onKeyDown: (event) => {
        letGo(event);
        if (held === null || !/^[1-9]$/.test(event.key) || event.ctrlKey || event.altKey || event.metaKey)
          return;
        event.preventDefault();
        event.stopPropagation();
        const place = numbered[Number(event.key) - 1];
        if (place !== undefined) take(held, place);
      },
      onPointerDown: (event) => {
        const { pointerId } = event;
        // She may let go at once, and by then the places have to know.
        carry(event, (isCarried) => flushSync(() => setDragged(isCarried ? { thing: id, pointerId } : null)));
      },
    }),
    place: (place) => ({
      'data-open': held !== null || dragged !== null || undefined,
      onKeyDown: letGo,
      onPointerUp: ({ pointerId }) => {
        if (dragged?.pointerId === pointerId) take(dragged.thing, place);
      },
    }),
  };
}

/** In its new place a thing is often drawn anew, and would lose the focus that it had. */
function useFocusOnMoved(): (thing: string) => void {
  const moved = useRef<{ thing: string; focused: Element | null } | null>(null);
  useEffect(() => {
    if (!moved.current || moved.current.focused?.isConnected || document.activeElement !== document.body)
      return;
    const again = document.querySelector<HTMLElement>(`[data-thing="${CSS.escape(moved.current.thing)}"]`);
    if (!again) return;
    // Refused, it goes back and is drawn once more.
    moved.current.focused = again;
    again.focus();
  });
  return (thing) => {
    moved.current = { thing, focused: document.activeElement };
  };
}

/** Where an arrow key leads on a grid of cells, or null for any other key. No cell lies left of or above the first. */
export function cellByArrow(key: string, { col, row }: { col: number; row: number }) {
  const [right, down] =
    { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] }[key] ?? [];
  if (right === undefined || down === undefined) return null;
  return { col: Math.max(0, col + right), row: Math.max(0, row + down) };
}
