import { type Control, typedFault } from './field-check';
import { beginIn } from './focus';

/** Beside forms only what is typed: a choice outside a form mostly counts at once. */
const FIELDS =
  'form :is(input, select), .form input:not([type="checkbox"], [type="radio"], [type="date"]), textarea:read-write';

/** What each field held before she first went to it. The one she was in last stands last. */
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

/** What stands in the field came there by itself. */
export function notTyped(field: Control): void {
  if (before.has(field)) before.set(field, heldBy(field));
}

// Whoever types on in a form that was sent begins anew.
document.addEventListener('input', ({ target }) => (target as Control).form?.removeAttribute('data-sent'));

/** The form around it was sent, and holds words again that are on file nowhere. */
export const unsentAgain = (place: Element | null) => place?.closest('form')?.removeAttribute('data-sent');

/** Its form was sent and not refused, or it needs no sending: it counts as it stands, or is on file by now. */
const isTakenCareOf = (field: Control) =>
  field.form?.matches('[data-sent]:not(:has([data-refused]))') ||
  (field.closest('[data-kept]') && typedFault(field) === undefined);

/** Where to go on in this place, if something in it was typed and has gone nowhere yet. */
export function lastHalfTyped(place: Element): HTMLElement | null {
  for (const field of before.keys()) if (!field.isConnected) before.delete(field);
  const typed = [...before.keys()].findLast(
    (field) => place.contains(field) && heldBy(field) !== before.get(field) && !isTakenCareOf(field),
  );
  return typed ?? place.querySelector<HTMLElement>('[data-half-typed]');
}

/** As `lastHalfTyped`, or a text that is only kept as this place is left: a refusal should find its words there. */
export const lastLeft = (place: Element): HTMLElement | null =>
  lastHalfTyped(place) ?? place.querySelector<HTMLElement>('[data-kept="soon"]');

/** Back from what opens in the place of a list. */
const WAY_BACK = '#profile-back, #way-back';

/**
 * Goes on in a field, also when it is out of sight by now. A tab or a part that closes over typed words names in
 * `data-shown-by` the control that shows them again.
 */
export function goOnIn(field: HTMLElement, triesLeft = 120): void {
  if (field.checkVisibility()) beginIn(field);
  else if (triesLeft > 0) {
    // While another screen or child stands in its place, nothing is pressed there.
    if (!field.closest('.comes-back[style*="none"]')) showAgain(field);
    requestAnimationFrame(() => goOnIn(field, triesLeft - 1));
  }
}

/** From the outside in, one at a time: the next control may only be there once the place around it is shown. */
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
