import type { Stroke } from './grid-keys';

/**
 * Types the keys that were pressed before the dialog was open into its focused field. Returns the keys after the first
 * Enter: they are meant for the screen behind the dialog.
 */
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
    // After any other key, such as an arrow, the rest was not meant for this field.
    else return [];
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
  return [];
}
