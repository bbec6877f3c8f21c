import type { Stroke } from './grid-keys';

/** What was typed for a dialog before it was there. Answers what is left for after it. */
export function typeIntoDialog(strokes: readonly Stroke[]): Stroke[] {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement)) return [];
  for (const [index, { key, ctrl }] of strokes.entries()) {
    if (key === 'Enter') {
      field.form?.requestSubmit();
      return strokes.slice(index + 1);
    }
    const [from, to] = [field.selectionStart ?? 0, field.selectionEnd ?? 0];
    if (key === 'Backspace') field.setRangeText('', from === to ? Math.max(0, from - 1) : from, to, 'end');
    else if (key.length === 1 && !ctrl) field.setRangeText(key, from, to, 'end');
    // Whatever else it was, the rest was not meant for this field.
    else return [];
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
  return [];
}
