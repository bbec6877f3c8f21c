import { useEffect, useLayoutEffect, useRef } from 'react';
import { hasGoneOn, typesByNow } from './gone-on';

/** Ids of fields that another screen sends the focus to. */
export const FIELD = {
  yearLabel: 'ylabel',
  className: 'sname',
  studentFirstName: 'add-first',
  calendarFrom: 'cal-from',
} as const;

/** Focuses a field of a screen that may still be drawing, for some two seconds, unless she goes on in another one by then. */
export function focusById(id: string, triesLeft = 120): void {
  if (hasGoneOn() && document.activeElement?.matches('input, select, textarea')) return;
  const element = document.getElementById(id);
  // There may be one out of sight, on a screen that was left.
  if (element?.checkVisibility({ visibilityProperty: true })) {
    element.focus();
    element.scrollIntoView({ block: 'center' });
  } else if (triesLeft > 0) {
    requestAnimationFrame(() => focusById(id, triesLeft - 1));
  }
}

/** Asked at a press: leads on to a field once the answer is here, unless she has gone on by herself. Whether it does. */
export function leadingOn(): (id: string) => boolean {
  const from = document.activeElement;
  const form = from?.closest('form');
  return (id) => {
    const { activeElement: now, body } = document;
    const isThere = now === from || now === body || form?.contains(now) === true;
    const leads = isThere && !hasGoneOn();
    if (leads) focusById(id);
    return leads;
  };
}

let ledTo: Element | null = null;

/** Whether the focus has come here by itself, as something opened or went. */
export const isLedTo = (control: Element | null) => control !== null && control === ledTo;

/** Words that are there to be corrected are gone on with at their end, as they are in a field of one line. */
export function beginIn(field: HTMLElement | null): void {
  field?.focus();
  ledTo = field;
  if (field instanceof HTMLTextAreaElement) field.setSelectionRange(field.value.length, field.value.length);
}

/** Puts the focus on something that takes no keys itself: the next Tab leads on from there. */
export function goOnFrom(place: HTMLElement, options?: FocusOptions): void {
  place.tabIndex = -1;
  place.focus(options);
}

/** Puts the focus on the heading of a screen that may still be drawing, unless it goes elsewhere meanwhile. */
export function focusHeading(before = document.activeElement, triesLeft = 120): void {
  const { activeElement, body } = document;
  if (activeElement !== before && activeElement !== body) return;
  // What was opened from a list stands beside its hidden heading.
  const headings = [...document.querySelectorAll<HTMLElement>('main h1')];
  const heading = headings.find((each) => each.checkVisibility());
  // When the program starts nobody has used a key yet, so there is no ring to show.
  if (heading) goOnFrom(heading, before === body ? { focusVisible: false } : {});
  // One that is not to be seen yet does not take it.
  if (document.activeElement !== heading && triesLeft > 0)
    requestAnimationFrame(() => focusHeading(before, triesLeft - 1));
}

/** The `ref` of what opens under a button: that can be the last thing in sight. */
export const intoSight = (opened: HTMLElement | null) => opened?.scrollIntoView({ block: 'nearest' });

/** What had the focus, also when it was drawn anew meanwhile. */
export const asDrawnNow = (control: Element): Element | null =>
  control.isConnected ? control : document.getElementById(control.id);

/** Where to go on when a control goes: asked while it is still there, and called once it is gone. */
export function focusNear(control: Element | null | undefined): () => void {
  // A grid takes the keys of its cells, and knows where its cursor is.
  const grid = control?.closest<HTMLElement>('[role="grid"]');
  const around = ['.record, tr', '.card'].map((place) => control?.parentElement?.closest(place));
  const [row] = around;
  const beside = [row?.nextElementSibling, row?.previousElementSibling];
  return () => {
    if (grid?.isConnected) return grid.focus();
    // One more Enter on a button of the next row would do the same to that.
    const neighbour = row?.isConnected ? null : beside.find((each) => each?.isConnected);
    if (neighbour instanceof HTMLElement) return goOnFrom(neighbour, { preventScroll: true });
    const left = around.find((place) => place?.isConnected);
    const next = left?.querySelector<HTMLElement>(':is(button, input, select):enabled');
    // A list whose last row has gone has its heading left.
    const heading = left?.querySelector<HTMLElement>('h2, h3');
    if (next) next.focus();
    else if (heading) goOnFrom(heading);
  };
}

/** What has the focus, or the button that lost it for as long as it is at work. */
function pressedLast(): Element | null {
  const { activeElement, body } = document;
  return activeElement === body ? (document.querySelector('button[aria-busy]') ?? body) : activeElement;
}

/**
 * What a layout effect does as its component goes: it gives the focus back as soon as the page stands without it. A plain
 * effect can be frames later, and by then the net of the frame has caught the focus. Whoever is typing goes on beside the
 * button that opened it: that would take the next blank for a press.
 */
export const givingBack = (find: () => Element | null, goOnNearby?: () => void, how?: FocusOptions) => () => {
  const isTyping = typesByNow();
  queueMicrotask(() => {
    if (document.activeElement !== document.body) return;
    const back = find();
    const around = back?.closest<HTMLElement>('.record, tr') ?? back?.parentElement;
    if (isTyping && around && back?.matches('button')) goOnFrom(around);
    else if (back instanceof HTMLElement) back.focus(how);
    ledTo = back;
    // It has gone, or is at work on what was asked for here.
    if (document.activeElement === document.body) goOnNearby?.();
  });
};

let waitedFor: Element | null = null;

/** Whether the focus goes back to a button that is still at work, and takes it itself once it is done. */
export const isOnItsWayBack = () => waitedFor?.isConnected === true && waitedFor.matches('[aria-busy]');

/**
 * For what opens in the place of something else: the control of this id gets the focus once it is there,
 * and whatever had it before gets it back in the end, also when it was drawn anew meanwhile.
 */
export function useBorrowedFocus(id: string | undefined): void {
  const before = useRef<Element | null>(null);
  const taken = useRef(false);
  before.current ??= pressedLast();

  useEffect(() => {
    if (!id || taken.current) return;
    taken.current = true;
    if (typesByNow()) return;
    const start = document.getElementById(id);
    start?.closest('form')?.scrollIntoView({ block: 'nearest' });
    beginIn(start);
  }, [id]);

  useLayoutEffect(
    () =>
      givingBack(() => {
        if (!taken.current || !before.current) return null;
        waitedFor = asDrawnNow(before.current);
        return waitedFor;
      }),
    [],
  );
}

/** The `ref` of a head that stays where it is while the page moves along with her form: her next press can be up there. */
export function staysInSight(head: HTMLElement | null) {
  const page = head?.closest<HTMLElement>('.content');
  if (!head || !page) return;
  head.dataset.stays = '';
  const size = new ResizeObserver(() => page.style.setProperty('--head', `${head.offsetHeight}px`));
  size.observe(head);
  return () => {
    size.disconnect();
    delete head.dataset.stays;
    // It goes with the page from now on, and her next press can still be up there.
    page.scrollTop = 0;
  };
}
