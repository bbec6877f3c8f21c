/** Presses that a hurried hand makes and does not mean. */

const DOUBLE_PRESS_MS = 500;

/** That of a label is what it names. */
function controlAt({ target }: Event): Element | null {
  const control = (target as Element).closest('button, input, select, textarea, a, summary, label');
  return control instanceof HTMLLabelElement ? control.control : control;
}

/** What has another name or state by now would do something else. */
const looksOf = (control: Element | null) => [
  control,
  control?.ariaLabel ?? control?.textContent,
  control?.ariaPressed,
  control?.ariaExpanded,
  control?.closest('details')?.open,
];

let clicked = looksOf(null);

/**
 * Many click twice on everything. The second click is for what the first one met, be it a word, a tick or the next week. It
 * is nobody's where something else has come under the pointer, nor on a button that is, or stands in, `data-once`: a press
 * of that does more every time.
 */
function hearClick(event: MouseEvent): void {
  const control = controlAt(event);
  const looks = looksOf(control);
  if (event.detail < 2) {
    if (event.type === 'mousedown') clicked = looks;
    return;
  }
  const isSame = looks.every((look, at) => look === clicked[at]);
  if (isSame && !(control?.matches('button') && control.closest('[data-once]'))) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

let enteredAt = Number.NEGATIVE_INFINITY;
/** A button that had the focus while she typed a letter, which nobody took. */
let typedOn: EventTarget | null = null;

/**
 * A key that is held presses once. The second Enter of two opens no list that the first one led to. And whoever goes on
 * typing after a field has closed presses no button with the blank between two words.
 */
function hearKey(event: KeyboardEvent): void {
  const { key, target, repeat, timeStamp } = event;
  if (key !== 'Enter' && key !== ' ') return;
  const control = controlAt(event);
  const isSecond = key === 'Enter' && control?.matches('select') && timeStamp - enteredAt < DOUBLE_PRESS_MS;
  const isHeld = key === 'Enter' && repeat && !control?.matches('textarea');
  if (isSecond || isHeld || target === typedOn) event.preventDefault();
  if (key === 'Enter') enteredAt = timeStamp;
}

function hearLetter({ key, target, ctrlKey, metaKey }: KeyboardEvent): void {
  const isLetter = /^\S$/u.test(key) && !ctrlKey && !metaKey;
  typedOn = isLetter && (target as Element).matches('button') ? target : null;
}

/** Before anybody else on the page hears of them. */
export function passOverWhatIsNotMeant(): void {
  for (const part of ['mousedown', 'mouseup', 'click', 'dblclick'] as const)
    window.addEventListener(part, hearClick, { capture: true });
  window.addEventListener('keydown', hearKey, { capture: true });
  window.addEventListener('keydown', hearLetter);
}
