import type { PointerEvent as Press } from 'react';
import { scrollAtEdges } from './edge-scroll';

/** In pixels. A hand may tremble this much during a press. Only a longer way is a drag. */
const TREMBLE = 8;

/**
 * Drags a thing with the pointer, and marks the place under it. The browser's own drag and drop is not used: it asks the
 * page whether a place accepts the thing, and loses the drop if the teacher lets go before the answer.
 */
export function startDrag(press: Press<HTMLElement>, onCarried: (isCarried: boolean) => void): void {
  const { currentTarget: thing, target, pointerId, clientX, clientY } = press;
  if (press.button !== 0 || !press.isPrimary) return;
  // A touch is captured by the element where it starts. Without this, the place under the finger would get no events.
  (target as Element).releasePointerCapture(pointerId);

  const pointer = { x: clientX, y: clientY };
  /** Undefined until the drag starts, and null once it has ended. */
  let copy: HTMLElement | null | undefined;
  let scrolling: ReturnType<typeof scrollAtEdges>;
  const putAway = () => {
    if (!copy) return;
    copy.remove();
    copy = null;
    clearInterval(scrolling);
    markPlace(null);
    onCarried(false);
  };
  const follow = ({ buttons, clientX: x, clientY: y }: PointerEvent) => {
    // A second mouse button cancels the drag. If no button is pressed, the desktop has not passed on the `pointerup`.
    if (buttons !== 1) return buttons ? putAway() : end();
    Object.assign(pointer, { x, y });
    // If the thing was rendered anew during the press, this element is no longer in the page, and cannot be dragged.
    if (copy === undefined && thing.isConnected && Math.hypot(x - clientX, y - clientY) > TREMBLE) {
      copy = showCopy(thing, clientX, clientY);
      scrolling = scrollAtEdges(pointer);
      onCarried(true);
      markPlace(document.elementFromPoint(x, y));
    }
    if (copy) Object.assign(copy.style, { left: `${x}px`, top: `${y}px` });
  };

  const over = new AbortController();
  const first = { capture: true, signal: over.signal };
  const on = (name: PointerEventName, listener: (event: PointerEvent) => void, options = first) =>
    window.addEventListener(name, (event) => event.pointerId === pointerId && listener(event), options);
  const end = () => {
    putAway();
    // The browser still sends a `click` after this, which the listener below has to stop.
    setTimeout(() => over.abort());
  };
  on('pointermove', follow);
  // Ends the drag at the next press. While the page is busy, that can come before the timeout in `end`, and the listener
  // below would stop its click.
  on('pointerdown', () => {
    putAway();
    over.abort();
  });
  on('pointerover', (event) => copy && markPlace(event.target as Element));
  // Not in the capture phase: the `onPointerUp` of the place has to run first, while the drag still counts.
  on('pointerup', end, { ...first, capture: false });
  on('pointercancel', end);

  // Stops the click that follows a drag. A click by keyboard has a `detail` of 0, and is meant.
  window.addEventListener(
    'click',
    (event) => copy !== undefined && event.detail > 0 && event.stopPropagation(),
    first,
  );
  for (const name of ['selectstart', 'dragstart'])
    window.addEventListener(name, (event) => event.preventDefault(), first);
  window.addEventListener(
    'keydown',
    (event) => {
      if (!copy || event.key !== 'Escape') return;
      event.stopPropagation();
      putAway();
    },
    first,
  );
}

type PointerEventName = 'pointerdown' | 'pointermove' | 'pointerover' | 'pointerup' | 'pointercancel';

/** Marks the place that contains this element, and no other one. */
function markPlace(under: Element | null): void {
  for (const place of document.querySelectorAll('[data-over]')) place.removeAttribute('data-over');
  under?.closest('[data-open]')?.setAttribute('data-over', '');
}

/**
 * Shows a copy of the thing above everything else, so that no list around the thing clips it. The copy keeps its distance
 * from the pointer.
 */
function showCopy(thing: HTMLElement, x: number, y: number): HTMLElement {
  const { left, top, width, height } = thing.getBoundingClientRect();
  const copy = thing.cloneNode(true) as HTMLElement;
  for (const name of ['id', 'data-thing']) copy.removeAttribute(name);
  copy.classList.add('carried');
  Object.assign(copy, { inert: true, popover: 'manual' });
  Object.assign(copy.style, { margin: 0, width: `${width}px`, height: `${height}px` });
  copy.style.setProperty('--from-pointer', `${left - x}px ${top - y}px`);
  thing.after(copy);
  copy.showPopover();
  return copy;
}
