import { type ComponentProps, useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import { asDrawnNow, beginIn, focusNear, givingBack } from './focus';

const CAN_HAVE_FOCUS =
  'button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), a[href], summary, [tabindex="0"]:not([data-edge])';

interface FocusInsideProps extends Omit<ComponentProps<'section'>, 'ref'> {
  /** Start at the first control, unless something inside has the focus already. */
  takesFocus?: boolean;
}

/** The boxes that are open, the last one on top: Tab leads into no other. */
const open: HTMLElement[] = [];

/** Where the focus was before each box. */
const cameFrom = new WeakMap<Element, Element | null>();

/** A box that has gone before the one that was opened from it leads on to where its own focus came from. */
function wayBack(from: Element | null | undefined): Element | null {
  if (!from) return null;
  const around = from.isConnected ? null : from.closest('[aria-modal="true"]');
  return around ? wayBack(cameFrom.get(around)) : asDrawnNow(from);
}

/**
 * A box over the window that keeps Tab inside, and gives the focus back to where it was when it goes.
 * While the focus is elsewhere, the next Tab leads into the box.
 */
export function FocusInside({ takesFocus = false, children, ...attributes }: FocusInsideProps) {
  const box = useRef<HTMLElement>(null);
  const before = useRef<Element | null>(null);
  before.current ??= document.activeElement;

  const focusAt = useCallback((end: 0 | -1) => {
    const controls = [...(box.current?.querySelectorAll<HTMLElement>(CAN_HAVE_FOCUS) ?? [])];
    if (end === -1) controls.reverse();
    // One that is out of sight does not take the focus: the next one gets it.
    controls.find((control) => {
      if (control.tabIndex >= 0) beginIn(control);
      return document.activeElement === control;
    });
  }, []);

  useEffect(() => {
    if (takesFocus && !box.current?.contains(document.activeElement)) focusAt(0);
  }, [takesFocus, focusAt]);

  useEffect(() => {
    const own = box.current;
    if (own) {
      open.push(own);
      cameFrom.set(own, before.current);
    }
    const leadInside = (event: KeyboardEvent) => {
      const { activeElement } = document;
      const isInside = activeElement !== own && own?.contains(activeElement);
      if (event.key !== 'Tab' || own !== open.at(-1) || isInside) return;
      event.preventDefault();
      focusAt(event.shiftKey ? -1 : 0);
    };
    document.addEventListener('keydown', leadInside);
    return () => {
      document.removeEventListener('keydown', leadInside);
      if (own) open.splice(open.indexOf(own), 1);
    };
  }, [focusAt]);

  // Behind it the page stays as it is: for a button at its edge the browser would turn it by half a window.
  useLayoutEffect(
    () => givingBack(() => wayBack(before.current), focusNear(before.current), { preventScroll: true }),
    [],
  );

  return (
    <section {...attributes} ref={box}>
      <Edge onFocus={() => focusAt(-1)} />
      {children}
      <Edge onFocus={() => focusAt(0)} />
    </section>
  );
}

/** Tab lands here when it leaves the box, and is sent to the other end. */
function Edge({ onFocus }: { onFocus: () => void }) {
  // biome-ignore lint/a11y/noNoninteractiveTabindex: it only ever passes the focus on.
  // biome-ignore lint/a11y/noStaticElementInteractions: as above.
  return <span className="unseen" data-edge tabIndex={0} onFocus={onFocus} />;
}
