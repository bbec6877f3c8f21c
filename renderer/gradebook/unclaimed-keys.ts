import { useEffect } from 'react';
import { pressKey } from './grid-keys';
import type { Grid } from './grid-model';

/**
 * Whoever comes to the gradebook types at once, though the focus is still on its heading. The grid never takes it by
 * itself, since she may be at work elsewhere when the scores arrive: it hears the keys that nobody else wants.
 */
export function useUnclaimedKeys(grid: Grid, focusTable: () => void): void {
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const { key, shiftKey: shift, repeat: held } = event;
      const ctrl = event.ctrlKey || event.metaKey;
      if (event.altKey || document.querySelector('[aria-modal="true"]')) return;
      const isHeard = ctrl ? isNamedByButton(event, grid) : beginsInCell(event, grid);
      if (!isHeard || !pressKey(grid, { key, ctrl, shift, held })) return;
      event.preventDefault();
      if (!ctrl) focusTable();
    };
    window.addEventListener('keydown', onKey);
    return () => window.removeEventListener('keydown', onKey);
  }, [grid, focusTable]);
}

/** Such a key works wherever a press on its button would, but a field that is typed into has its own. */
function isNamedByButton({ key, target }: KeyboardEvent, grid: Grid): boolean {
  if ((target as Element).matches('input, textarea')) return false;
  return /^(n|e|delete)$/i.test(key) || (/^z$/i.test(key) && isCursorInSight(grid));
}

/** Not Enter, which may have been meant for the button that led here, nor what clears a cell. */
const beginsInCell = ({ key, target }: KeyboardEvent, grid: Grid) =>
  /^(\S|Arrow\w+)$/.test(key) && (target as Element).matches('body, h1') && isCursorInSight(grid);

/** Neither scrolled away nor covered, nor still of the class, subject or period before. */
function isCursorInSight(grid: Grid): boolean {
  const cell = document.querySelector('.scores .cursor');
  if (!cell || grid.get().behind) return false;
  const { x, y, width, height } = cell.getBoundingClientRect();
  return cell.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}
