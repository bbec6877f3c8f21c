import type { PointerEvent as Press } from 'react';
import { scrollAtEdges } from './edge-scroll';

/** In pixels. A hand that trembles so far has only pressed. */
const TREMBLE = 8;

/**
 * Takes a thing along with the pointer that presses on it, and marks the place under it. The browser has a way of its own
 * to drag things, but it asks the page meanwhile what it takes, and forgets whatever is let go of before the answer.
 */
export function carry(press: Press<HTMLElement>, onCarried: (isCarried: boolean) => void): void {
  const { currentTarget: thing, target, pointerId, clientX, clientY } = press;
  if (press.button !== 0 || !press.isPrimary) return;
  // Otherwise the thing alone would hear what a finger does, and never the place that it comes to.
  (target as Element).releasePointerCapture(pointerId);

  const pointer = { x: clientX, y: clientY };
  /** Undefined until it moves, and null once it is put away. */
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
    // Another button takes it back. Without any, the desktop has kept the end of this press to itself.
    if (buttons !== 1) return buttons ? putAway() : end();
    Object.assign(pointer, { x, y });
    // What was drawn anew under her hand cannot be taken along.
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
    // The browser still makes a click of it.
    setTimeout(() => over.abort());
  };
  on('pointermove', follow);
  // While the page is busy, the next press can come before that.
  on('pointerdown', () => {
    putAway();
    over.abort();
  });
  on('pointerover', (event) => copy && markPlace(event.target as Element));
  // The place under it hears of it before.
  on('pointerup', end, { ...first, capture: false });
  on('pointercancel', end);

  // A key makes one as well, and means it.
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

/** Marks the place in which this is. */
function markPlace(under: Element | null): void {
  for (const place of document.querySelectorAll('[data-over]')) place.removeAttribute('data-over');
  under?.closest('[data-open]')?.setAttribute('data-over', '');
}

/** Over everything, also where a list around the thing would cut it off. It keeps its distance from the pointer. */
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
