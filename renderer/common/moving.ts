import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { startDrag } from './interactions/drag';

export interface Moving<Place> {
  /** The id of the thing that was picked up and has to be put down next. */
  held: string | null;
  /** Whether a thing is being dragged. */
  dragging: boolean;
  /** Picks a thing up, or releases it if it is held already. */
  hold: (thing: string) => void;
  /** Moves the held thing to this place. Returns false if nothing is held. */
  putDown: (place: Place) => boolean;
  /** Returns the attributes of a button that can be moved: by dragging it, or by pressing it and then a place. */
  thing: (id: string) => {
    'data-thing': string;
    'aria-pressed': boolean;
    onClick: () => void;
    onKeyDown: (event: KeyboardEvent) => void;
    onPointerDown: (event: PointerEvent<HTMLElement>) => void;
  };
  /** Returns the attributes of a place for things. `data-open` marks it while a thing is held or dragged. */
  place: (place: Place) => {
    'data-open': true | undefined;
    onKeyDown: (event: KeyboardEvent) => void;
    onPointerUp: (event: PointerEvent) => void;
  };
}

/**
 * Moves things to places, by pointer or by keyboard. `move` is also called for a thing that is dropped where it already is.
 * The keys 1 to 9 put the held thing into the `numbered` places. Escape releases it.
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
        // Renders at once: the teacher may let go at any moment, and the places need to know by then what is dragged.
        startDrag(event, (isCarried) =>
          flushSync(() => setDragged(isCarried ? { thing: id, pointerId } : null)),
        );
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

/** Restores the focus of a thing that was moved: it is often rendered anew in its new place, and loses the focus. */
function useFocusOnMoved(): (thing: string) => void {
  const moved = useRef<{ thing: string; focused: Element | null } | null>(null);
  useEffect(() => {
    if (!moved.current || moved.current.focused?.isConnected || document.activeElement !== document.body)
      return;
    const again = document.querySelector<HTMLElement>(`[data-thing="${CSS.escape(moved.current.thing)}"]`);
    if (!again) return;
    // Watches the new element as well: if the move is refused, the thing goes back and is rendered anew once more.
    moved.current.focused = again;
    again.focus();
  });
  return (thing) => {
    moved.current = { thing, focused: document.activeElement };
  };
}

/** Returns the cell to which an arrow key leads, or null for any other key. Never leads left of or above the first cell. */
export function cellByArrow(key: string, { col, row }: { col: number; row: number }) {
  const [right, down] =
    { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] }[key] ?? [];
  if (right === undefined || down === undefined) return null;
  return { col: Math.max(0, col + right), row: Math.max(0, row + down) };
}
