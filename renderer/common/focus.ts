import { useEffect, useLayoutEffect, useRef } from 'react';
import { hasMovedOn, hasStartedTyping } from './interactions/user-activity';

/** Ids of fields that can be focused from another screen. */
export const FIELD = {
  yearLabel: 'ylabel',
  className: 'sname',
  studentFirstName: 'add-first',
  calendarFrom: 'cal-from',
} as const;

/**
 * Focuses a field of a screen that may still be rendering. Tries for about two seconds, unless the teacher uses another
 * field by then.
 */
export function focusById(id: string, triesLeft = 120): void {
  if (hasMovedOn() && document.activeElement?.matches('input, select, textarea')) return;
  const element = document.getElementById(id);
  // The field may be on a hidden screen: one that the teacher has left can stay in the page.
  if (element?.checkVisibility({ visibilityProperty: true })) {
    element.focus();
    element.scrollIntoView({ block: 'center' });
  } else if (triesLeft > 0) {
    requestAnimationFrame(() => focusById(id, triesLeft - 1));
  }
}

/**
 * Call this at a press, and the returned function when the answer is here: it focuses the field with this id, unless the
 * teacher has moved on meanwhile. Returns whether it does.
 */
export function focusLater(): (id: string) => boolean {
  const from = document.activeElement;
  const form = from?.closest('form');
  const screen = from?.closest('main');
  return (id) => {
    const now = document.activeElement as HTMLElement | null;
    // If her button has gone meanwhile, the program has moved the focus to something that is no control, such as a heading.
    const isLeftToProgram = now?.tabIndex === -1 && screen?.contains(now) === true;
    const isThere = now === from || now === document.body || isLeftToProgram || form?.contains(now) === true;
    const leads = isThere && !hasMovedOn();
    if (leads) focusById(id);
    return leads;
  };
}

let ledTo: Element | null = null;

/** Whether the program itself has focused this control, because something opened or closed. */
export const wasAutoFocused = (control: Element | null) => control !== null && control === ledTo;

/** In a text area, also puts the cursor at the end of the text. In a field of one line it is there already. */
export function focusAtEnd(field: HTMLElement | null): void {
  field?.focus();
  ledTo = field;
  if (field instanceof HTMLTextAreaElement) field.setSelectionRange(field.value.length, field.value.length);
}

/** Focuses an element that is no control, such as a row or a heading. The next Tab goes on from there. */
export function startTabbingFrom(place: HTMLElement, options?: FocusOptions): void {
  place.tabIndex = -1;
  place.focus(options);
}

/** Focuses the heading of a screen that may still be rendering, unless the focus moves elsewhere meanwhile. */
export function focusHeading(before = document.activeElement, triesLeft = 120): void {
  const { activeElement, body } = document;
  if (activeElement !== before && activeElement !== body) return;
  // While something is open in place of a list, the heading of the list is still in the page, hidden.
  const headings = [...document.querySelectorAll<HTMLElement>('main h1')];
  const heading = headings.find((each) => each.checkVisibility());
  // When the program starts, the focus is on the body. No key has been used yet, so the heading gets no focus ring.
  if (heading) startTabbingFrom(heading, before === body ? { focusVisible: false } : {});
  // A heading that is not visible yet cannot take the focus.
  if (document.activeElement !== heading && triesLeft > 0)
    requestAnimationFrame(() => focusHeading(before, triesLeft - 1));
}

/** For the `ref` of something that opens under a button: the button can be at the lower edge of the window. */
export const intoSight = (opened: HTMLElement | null) => opened?.scrollIntoView({ block: 'nearest' });

/** Returns the control or, if it was rendered anew, the new one with the same id. */
export const findAgain = (control: Element): Element | null =>
  control.isConnected ? control : document.getElementById(control.id);

/** Call this before a control is removed, and the returned function afterwards: it moves the focus to something nearby. */
export function focusNear(control: Element | null | undefined): () => void {
  // A grid handles the keys of its cells, and knows which one is current. So the grid itself gets the focus.
  const grid = control?.closest<HTMLElement>('[role="grid"]');
  const around = ['.record, tr', '.card'].map((place) => control?.parentElement?.closest(place));
  const [row] = around;
  const beside = [row?.nextElementSibling, row?.previousElementSibling];
  return () => {
    if (grid?.isConnected) return grid.focus();
    // Focuses the next row, not its button: there, one more Enter would repeat the action on that row.
    const neighbour = row?.isConnected ? null : beside.find((each) => each?.isConnected);
    if (neighbour instanceof HTMLElement) return startTabbingFrom(neighbour, { preventScroll: true });
    const left = around.find((place) => place?.isConnected);
    const next = left?.querySelector<HTMLElement>(':is(button, input, select):enabled');
    // After its last row is removed, a list may have only its heading left.
    const heading = left?.querySelector<HTMLElement>('h2, h3');
    if (next) next.focus();
    else if (heading) startTabbingFrom(heading);
  };
}

/** Returns the focused element. If a busy button has lost the focus, because it is disabled, returns that button. */
function pressedLast(): Element | null {
  const { activeElement, body } = document;
  return activeElement === body ? (document.querySelector('button[aria-busy]') ?? body) : activeElement;
}

/**
 * Returns a cleanup function for a layout effect. It restores the focus as soon as the component is removed. The cleanup of
 * a plain effect can run frames later, when `useFocusNet` has already moved the focus.
 * If the teacher is typing, the focus does not go to the button that opened the component, where her next space would press
 * it, but to the element around that button.
 */
export const restoreFocusOnUnmount =
  (find: () => Element | null, goOnNearby?: () => void, how?: FocusOptions) => () => {
    const isTyping = hasStartedTyping();
    queueMicrotask(() => {
      if (document.activeElement !== document.body) return;
      const back = find();
      const around = back?.closest<HTMLElement>('.record, tr') ?? back?.parentElement;
      if (isTyping && around && back?.matches('button')) startTabbingFrom(around);
      else if (back instanceof HTMLElement) back.focus(how);
      ledTo = back;
      // `back` has not taken the focus: it was removed, or is a button that is disabled while the action that was just
      // confirmed runs.
      if (document.activeElement === document.body) goOnNearby?.();
    });
  };

let waitedFor: Element | null = null;

/**
 * Whether the focus will return to a button that is disabled while its action runs. The button takes the focus itself when
 * the action ends.
 */
export const isFocusReturning = () => waitedFor?.isConnected === true && waitedFor.matches('[aria-busy]');

/**
 * For a form or page that opens in place of other content. Focuses the control with this id once it exists. On closing,
 * restores the focus to the control that had it before or, if that was rendered anew, to the new one with the same id.
 */
export function useBorrowedFocus(id: string | undefined): void {
  const before = useRef<Element | null>(null);
  const taken = useRef(false);
  before.current ??= pressedLast();

  useEffect(() => {
    if (!id || taken.current) return;
    taken.current = true;
    if (hasStartedTyping()) return;
    const start = document.getElementById(id);
    start?.closest('form')?.scrollIntoView({ block: 'nearest' });
    focusAtEnd(start);
  }, [id]);

  useLayoutEffect(
    () =>
      restoreFocusOnUnmount(() => {
        if (!taken.current || !before.current) return null;
        waitedFor = findAgain(before.current);
        return waitedFor;
      }),
    [],
  );
}

/**
 * For the `ref` of the head of a screen. `interactions/scroll-anchor` can scroll the page to hold a form under the mouse.
 * The head then stays at the top, because the teacher may want to press something in it next.
 */
export function staysInSight(head: HTMLElement | null) {
  const page = head?.closest<HTMLElement>('.content');
  if (!head || !page) return;
  head.dataset.stays = '';
  const size = new ResizeObserver(() => page.style.setProperty('--head', `${head.offsetHeight}px`));
  size.observe(head);
  return () => {
    size.disconnect();
    delete head.dataset.stays;
    // Without `data-stays`, the head scrolls with the page. So this scrolls to the top, where the teacher can still press in
    // the head.
    page.scrollTop = 0;
  };
}
