import { type Control, typedFault } from './field-check';
import { focusAtEnd } from './focus';

/** Fields that can hold unsaved input. Outside a form, only text fields: a choice there is mostly saved at once. */
const FIELDS =
  'form :is(input, select), .form input:not([type="checkbox"], [type="radio"], [type="date"]), textarea:read-write';

/** The value of each field before it first had the focus. The field that had the focus last is the last entry. */
const before = new Map<Control, string>();

const heldBy = (field: Control) =>
  field instanceof HTMLInputElement && /checkbox|radio/.test(field.type)
    ? String(field.checked)
    : field.value;

document.addEventListener('focusin', ({ target }) => {
  if (!(target as Element).matches(FIELDS)) return;
  const field = target as Control;
  const held = before.get(field) ?? heldBy(field);
  before.delete(field);
  before.set(field, held);
});

/** Call this after the program itself has set the value of a field, so that it does not count as typed. */
export function markUntouched(field: Control): void {
  if (before.has(field)) before.set(field, heldBy(field));
}

// A form that was sent is unsent again as soon as the teacher types in it.
document.addEventListener('input', ({ target }) => (target as Control).form?.removeAttribute('data-sent'));

/** Call this when a form that was sent holds unsaved text again, such as a refused entry that was put back. */
export const markUnsent = (place: Element | null) => place?.closest('form')?.removeAttribute('data-sent');

/**
 * Whether the value of this field is safe: its form was sent and not refused, or `data-kept` says that the value is saved
 * already, or applies without being sent.
 */
const isTakenCareOf = (field: Control) =>
  field.form?.matches('[data-sent]:not(:has([data-refused]))') ||
  (field.closest('[data-kept]') && typedFault(field) === undefined);

/** Returns the field with unsaved input that had the focus last in this place, or else an element with `data-half-typed`. */
export function lastHalfTyped(place: Element): HTMLElement | null {
  for (const field of before.keys()) if (!field.isConnected) before.delete(field);
  const typed = [...before.keys()].findLast(
    (field) => place.contains(field) && heldBy(field) !== before.get(field) && !isTakenCareOf(field),
  );
  return typed ?? place.querySelector<HTMLElement>('[data-half-typed]');
}

/**
 * As `lastHalfTyped`, but also finds a text that is saved only when the teacher leaves the place. That save can be refused,
 * and the text must not be lost then.
 */
export const lastUnsaved = (place: Element): HTMLElement | null =>
  lastHalfTyped(place) ?? place.querySelector<HTMLElement>('[data-kept="soon"]');

/** The buttons that lead back to a list from what has opened in its place. */
const WAY_BACK = '#profile-back, #way-back';

/**
 * Focuses a field, and first shows it if it is hidden. A tab or part that can close over unsaved text has `data-shown-by`:
 * the id of the control that opens it.
 */
export function revealAndFocus(field: HTMLElement, triesLeft = 120): void {
  if (field.checkVisibility()) focusAtEnd(field);
  else if (triesLeft > 0) {
    // While the whole screen or profile around the field is hidden, this only waits: a press would hit a button of the one
    // that is shown instead.
    if (!field.closest('.keep-unsaved[style*="none"]')) showAgain(field);
    requestAnimationFrame(() => revealAndFocus(field, triesLeft - 1));
  }
}

/** Opens one hidden part at a time, the outermost first: the control of the next part may not exist before that. */
function showAgain(field: HTMLElement): void {
  const places = [...document.querySelectorAll<HTMLElement>('details, [data-shown-by]')];
  const hiding = places.find((place) => place.contains(field) && !isShown(place));
  if (hiding instanceof HTMLDetailsElement) hiding.open = true;
  else {
    const controls = document.querySelectorAll<HTMLElement>(hiding ? `#${hiding.dataset.shownBy}` : WAY_BACK);
    [...controls].find((each) => each.checkVisibility())?.click();
  }
}

const isShown = (place: HTMLElement) =>
  place instanceof HTMLDetailsElement ? place.open : place.checkVisibility();
