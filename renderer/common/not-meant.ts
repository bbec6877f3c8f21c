import { isLedTo } from './focus';

/** Presses that a hurried hand makes and does not mean. */

export const DOUBLE_PRESS_MS = 500;

/** That of a label is what it names. */
function controlAt({ target }: Event): Element | null {
  const control = (target as Element).closest('button, input, select, textarea, a, summary, label');
  return control instanceof HTMLLabelElement ? control.control : control;
}

/** What has another name or state by now would do something else, and a row can have moved on to the next child. */
const looksOf = (control: Element | null, { target }: Event) => [
  control ?? target,
  control?.ariaLabel ?? control?.textContent,
  control?.ariaPressed,
  control?.ariaExpanded,
  control?.closest('details')?.open,
];

let first = { x: 0, y: 0, looks: [] as unknown[] };
let isSecond = false;

/** In pixels. To the browser two taps are one double tap also on two rows of a list. */
const ONE_PLACE = 12;

/** A second press takes a tick away again, and of what is, or stands in, `data-once` every press does more. */
const ONCE = '[type="checkbox"], button[data-once], [data-once] button';

/**
 * Many click twice on everything. The second click is for what the first one met, be it a word or the next week. It is
 * nobody's where something else has come under the pointer, nor on what is pressed once.
 */
function hearClick(event: MouseEvent): void {
  const { type, detail, x, y } = event;
  const control = controlAt(event);
  const looks = looksOf(control, event);
  if (type === 'mousedown') {
    isSecond = detail > 1 && Math.hypot(x - first.x, y - first.y) < ONE_PLACE;
    if (!isSecond) first = { x, y, looks };
  }
  if (detail < 2 || !isSecond) return;
  const isSame = looks.every((look, at) => look === first.looks[at]);
  if (isSame && !control?.matches(ONCE)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** When and where she pressed Enter, if she has typed nothing since. */
let entered: { at: number; on: EventTarget | null } | null = null;
/** The button that had the focus when her last key was a letter, which nobody took. */
let typedOn: EventTarget | null = null;

/**
 * A key that is held presses once. The second Enter of two presses nothing that the first one led to: no list, no form that
 * has just opened, nor the button that would open it again. And whoever goes on typing after a field has closed presses no
 * button with the blank between two words.
 */
function hearKey(event: KeyboardEvent): void {
  const { key, target, repeat, timeStamp, ctrlKey, metaKey } = event;
  const isTypedOn = target === typedOn;
  typedOn = null;
  const before = entered;
  entered = key === 'Enter' ? { at: timeStamp, on: target } : null;
  if (key !== 'Enter' && key !== ' ') return;
  const control = controlAt(event);
  // With Ctrl it sends the form, also from a list.
  const isAlone = key === 'Enter' && !ctrlKey && !metaKey;
  const isSecond = isAlone && before !== null && timeStamp - before.at < DOUBLE_PRESS_MS;
  const isLed = isSecond && (control?.matches('select') || (before.on !== target && isLedTo(control)));
  const isHeld = key === 'Enter' && repeat && !control?.matches('textarea');
  if (isLed || isHeld || isTypedOn) event.preventDefault();
}

function hearLetter({ key, target, ctrlKey, metaKey }: KeyboardEvent): void {
  const isLetter = /^\S$/u.test(key) && !ctrlKey && !metaKey;
  if (isLetter && (target as Element).matches('button')) typedOn = target;
}

/** Before anybody else on the page hears of them. */
export function passOverWhatIsNotMeant(): void {
  for (const part of ['mousedown', 'mouseup', 'click', 'dblclick'] as const)
    window.addEventListener(part, hearClick, { capture: true });
  window.addEventListener('keydown', hearKey, { capture: true });
  window.addEventListener('keydown', hearLetter);
  // Words can come without a key as well.
  window.addEventListener('input', () => {
    entered = null;
  });
}
