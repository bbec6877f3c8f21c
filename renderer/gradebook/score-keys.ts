import { useLayoutEffect } from 'react';
import type { Stroke } from '../common/type-again';
import { isInSight, type TypedTable, typeWaitingKeys } from '../common/unclaimed-keys';
import { pressKey } from './grid-keys';
import type { Grid } from './grid-model';

/** The grid on the screen, or null. */
let shown: { grid: Grid; focusTable: () => void } | null = null;

const CURSOR = '.scores .cursor';

/** The grid never takes the focus by itself, since the teacher may be typing elsewhere when the scores arrive. */
export const SCORES: TypedTable = {
  cursor: CURSOR,
  isAwaited: () => (shown ? !isUpToDate(shown.grid) : isOpening()),
  awaitsEnter: () => shown?.grid.isDone() === true,
  press(stroke) {
    if (!shown || !pressKey(shown.grid, stroke)) return false;
    if (!stroke.ctrl) shown.focusTable();
    return true;
  },
  alsoTakes({ key, ctrl }, target, waiting) {
    if (ctrl) return isNamedByButton(key, target, waiting.length > 0);
    const last = waiting.at(-1);
    if (!last) return false;
    // If loading the scores has failed, Tab is not kept for them, but moves the focus as usual.
    return key === 'Tab' ? shown?.grid.get().loadError === null : key.startsWith('Arrow') && endsCell(last);
  },
};

/** Gives the grid the keys that were pressed before the scores were loaded. */
export function useWaitingKeys(grid: Grid, focusTable: () => void): void {
  const hasScores = isUpToDate(grid);
  useLayoutEffect(() => {
    shown = { grid, focusTable };
    return () => {
      shown = null;
    };
  }, [grid, focusTable]);
  useLayoutEffect(() => {
    if (hasScores) typeWaitingKeys(SCORES, focusTable);
  }, [focusTable, hasScores]);
}

/** Whether the classes or the subjects are still loading. */
const isOpening = () => document.querySelector('.in-gradebook .awaited') !== null;

function isUpToDate(grid: Grid): boolean {
  const { sheet, behind } = grid.get();
  return sheet !== undefined && !behind;
}

/**
 * Whether Ctrl and this key are the shortcut of a button above the grid. Like the button, the shortcut works wherever the
 * focus is, except in a text field, which has shortcuts of its own.
 */
function isNamedByButton(key: string, target: Element, isWaiting: boolean): boolean {
  if (target.matches('input, textarea')) return false;
  return /^(n|e|delete)$/i.test(key) || (/^z$/i.test(key) && (isWaiting || isInSight(CURSOR)));
}

/** Whether the next left or right arrow moves between cells. In the middle of a score, it moves between the digits. */
const endsCell = ({ key }: Stroke) => /^(\w{2,}|[mxnl])$/i.test(key);
