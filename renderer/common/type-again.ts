import { type RefObject, useLayoutEffect } from 'react';
import { flushSync } from 'react-dom';
import { HALF_TIME } from './field-check';

export interface Stroke {
  key: string;
  ctrl: boolean;
  shift: boolean;
  /** Whether the key is held down and this press is a repeat. */
  held?: boolean;
}

export const strokeOf = ({ key, ctrlKey, metaKey, shiftKey, repeat }: KeyboardEvent): Stroke => ({
  key,
  ctrl: ctrlKey || metaKey,
  shift: shiftKey,
  held: repeat,
});

/** These keys type nothing themselves. Some keyboards need Shift for digits. */
export const WRITES_NOTHING_ALONE = /^(Shift|Control|AltGraph|CapsLock|NumLock|Dead)$/;

/**
 * Presses keys again that came too early, wherever the focus is by now. The teacher cannot press her next key in between.
 * Stops at a key that has no effect, such as Tab in a form: the later keys were meant for another place.
 */
export function typeAgain(strokes: readonly Stroke[]): void {
  const meant: Stroke[] = [];
  for (const stroke of strokes) {
    // Backspace took back the letter before it. Pressed again, it could clear a cell that the teacher has not even seen.
    if (stroke.key !== 'Backspace') meant.push(stroke);
    else if (meant.at(-1)?.key.length === 1) meant.pop();
  }
  // Not at once: React cannot render while it runs an effect.
  queueMicrotask(() => void meant.every(press));
}

/** Returns whether the key had an effect. */
function press({ key, ctrl: ctrlKey, shift: shiftKey }: Stroke): boolean {
  const event = new KeyboardEvent('keydown', { key, ctrlKey, shiftKey, bubbles: true, cancelable: true });
  const isUsed = !flushSync(() => (document.activeElement ?? document.body).dispatchEvent(event));
  if (isUsed || ctrlKey) return isUsed;
  // For an event that comes from a script, the browser itself types nothing.
  const field = document.activeElement;
  if (field instanceof HTMLInputElement && field.type === 'time') {
    markIncomplete(field);
    return false;
  }
  return flushSync(() => {
    if (key.length === 1) return document.execCommand('insertText', false, key);
    if (key !== 'Enter' || !(field instanceof HTMLInputElement)) return false;
    field.form?.requestSubmit();
    return true;
  });
}

/**
 * A script cannot type into a time field, so the field has missed the first digits. It counts as incomplete until the teacher
 * has read that, which focuses it again, and has typed the time once more.
 */
function markIncomplete(field: HTMLInputElement): void {
  const once = { once: true };
  field.dataset.fault = HALF_TIME;
  field.addEventListener(
    'focus',
    () => field.addEventListener('input', () => delete field.dataset.fault, once),
    once,
  );
}

/**
 * Keeps the keys that the teacher presses while the form in this box is being saved, and presses them again when the box has
 * closed. They are meant for what is behind it, such as the next score.
 */
export function useKeysForBehind(box: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const own = box.current;
    let kept: Stroke[] = [];
    const onKey = (event: KeyboardEvent) => {
      const { key, target, altKey, defaultPrevented } = event;
      if (WRITES_NOTHING_ALONE.test(key)) return;
      const isSaving =
        own?.querySelector('form[aria-busy]') &&
        (target === document.body || own.contains(target as Element));
      // Enter is not kept as the first key: the teacher has pressed it once too often. Nor is Escape, which opens the privacy
      // cover at once.
      const isForLater =
        key !== 'Escape' && !altKey && !defaultPrevented && (kept.length > 0 || key !== 'Enter');
      if (!isSaving || !isForLater) {
        kept = [];
        return;
      }
      event.preventDefault();
      if (!event.repeat) kept.push(strokeOf(event));
    };
    window.addEventListener('keydown', onKey);
    return () => {
      window.removeEventListener('keydown', onKey);
      if (own?.querySelector('form[aria-busy]')) typeAgain(kept);
    };
  }, [box]);
}
