import { useEffect, useLayoutEffect } from 'react';
import { typeIntoDialog } from './dialog-keys';
import { pressKey, type Stroke, typeAhead } from './grid-keys';
import type { Grid } from './grid-model';

/** The grid on the screen. Null if there is none, and undefined while the screen is opening. */
let shown: { grid: Grid; focusTable: () => void } | null | undefined;
/**
 * The keys that are kept for later: those that the teacher pressed while scores were loading, before a dialog was open, or
 * while an assignment was being saved.
 */
let ahead: Stroke[] = [];
/**
 * True if the teacher did something else while scores were loading. For example, she clicked into the old scores, or opened
 * another tab while keys for the previous one were waiting. It is then unclear which cell her next keys are meant for. So
 * they enter no score until the scores are loaded and she clicks again.
 */
let isAstray = false;

/**
 * Lets the teacher type scores as soon as she comes to the gradebook. The focus is then still on the heading, or on the tab,
 * list or button above the grid that she has clicked. The grid never takes the focus by itself, since she may be typing
 * elsewhere when the scores arrive. Instead, this listens from the moment the screen opens, and gives the grid all keys that
 * nothing else uses.
 */
export function useUnclaimedKeys(): void {
  useEffect(() => {
    shown ??= undefined;
    let clicked: Element | null = null;
    const onPress = ({ target }: PointerEvent) => {
      clicked = (target as Element).closest(ON_THE_WAY);
      isAstray = isAwaited() && (isAstray || !clicked || ahead.length > 0);
      ahead = [];
    };
    const onKey = (event: KeyboardEvent) => {
      const { key, shiftKey: shift, repeat: held } = event;
      if (WRITES_NOTHING_ALONE.test(key)) return;
      const ctrl = event.ctrlKey || event.metaKey;
      const target = event.target as Element;
      const isSaving = isAssignmentSaved(target);
      const isFree =
        !event.altKey &&
        (isSaving
          ? isForLater(key)
          : !document.querySelector('[aria-modal="true"]') &&
            (ctrl ? isNamedByButton(key, target) : isUnclaimed(key, target, target === clicked)));
      clicked = null;
      if (isFree && hear({ key, ctrl, shift, held }, isSaving)) event.preventDefault();
      else {
        isAstray ||= ahead.length > 0;
        ahead = [];
      }
    };
    window.addEventListener('pointerdown', onPress);
    window.addEventListener('keydown', onKey);
    return () => {
      ahead = [];
      isAstray = false;
      window.removeEventListener('pointerdown', onPress);
      window.removeEventListener('keydown', onKey);
    };
  }, []);
}

/** These keys type nothing themselves, so they are ignored. Some keyboards need Shift for digits. */
const WRITES_NOTHING_ALONE = /^(Shift|Control|AltGraph|CapsLock|NumLock|Dead)$/;

/**
 * What the teacher may click on her way to the scores. `aria-current` is the gradebook's button in the sidebar, which keeps
 * the focus after a second click.
 */
const ON_THE_WAY = '.one-window :is(button, select), [aria-current="page"]';

/**
 * Gives the grid the keys that `useUnclaimedKeys` hears. The first ones are those that were pressed before the scores were
 * loaded.
 */
export function useHeardKeys(grid: Grid, focusTable: () => void): void {
  const { dialog } = grid.get();
  const hasScores = isUpToDate(grid);
  useLayoutEffect(() => {
    shown = { grid, focusTable };
    return () => {
      shown = null;
    };
  }, [grid, focusTable]);
  // In a layout effect, so that the grid gets the kept keys before the teacher can press the next one.
  useLayoutEffect(() => {
    if (!hasScores || dialog || ahead.length === 0) return;
    // If the cell under the cursor is out of sight, skips the keys that were meant for it. Begins with the first shortcut of
    // a button, such as Ctrl+N, which works without the cell.
    const first = isCursorInSight() ? 0 : ahead.findIndex(({ ctrl }) => ctrl);
    const strokes = first < 0 ? [] : ahead.slice(first);
    if (strokes.length > 0) focusTable();
    ahead = typeAhead(grid, strokes);
  }, [grid, focusTable, hasScores, dialog]);
  // A plain effect runs after the dialog has focused its first field.
  useEffect(() => {
    if (!hasScores || !dialog || ahead.length === 0) return;
    // Waits until React has finished this render. Only then does it update the field after each letter.
    queueMicrotask(() => {
      ahead = typeIntoDialog(ahead);
    });
  }, [hasScores, dialog]);
}

/** Returns whether the key was used, or kept for later. */
function hear(stroke: Stroke, isSaving: boolean): boolean {
  if (isSaving || isAwaited()) {
    if (!stroke.held) ahead.push(stroke);
    return true;
  }
  if (!shown || !pressKey(shown.grid, stroke)) return false;
  if (!stroke.ctrl) shown.focusTable();
  return true;
}

function isUpToDate(grid: Grid): boolean {
  const { sheet, behind } = grid.get();
  return sheet !== undefined && !behind;
}

const isAwaited = () => shown === undefined || (shown !== null && !isUpToDate(shown.grid));

/**
 * Whether an assignment dialog is saving, with the focus in it or nowhere. Keys are then meant for the scores, which get
 * them after the save.
 */
const isAssignmentSaved = (target: Element) =>
  document.querySelector('[aria-busy] :is(#assignment-name, #removal-reason)') !== null &&
  target.matches('body, [aria-busy] *');

/**
 * Whether to keep a key that is pressed during the save. Enter is not kept as the first key: the teacher has pressed it once
 * too often. Nor is Escape, which opens the privacy cover at once.
 */
const isForLater = (key: string) => key !== 'Escape' && (ahead.length > 0 || key !== 'Enter');

/**
 * Whether Ctrl and this key are the shortcut of a button above the grid. Like the button, the shortcut works wherever the
 * focus is, except in a text field, which has shortcuts of its own.
 */
function isNamedByButton(key: string, target: Element): boolean {
  if (target.matches('input, textarea')) return false;
  return /^(n|e|delete)$/i.test(key) || (/^z$/i.test(key) && (ahead.length > 0 || isCursorInSight()));
}

/**
 * Whether a key is meant for the grid although something else has the focus. The first key must not be Enter, which may have
 * been meant for the button that led here, nor a key that clears a cell.
 */
function isUnclaimed(key: string, target: Element, isClicked: boolean): boolean {
  if (ahead.length > 0) {
    if (key === 'Tab') return isComing();
    return /^(.|Arrow(Up|Down)|Enter|Backspace)$/.test(key) || (/^Arrow/.test(key) && isBetweenCells());
  }
  if (isAstray || !target.matches(`body, main h1, .scores, ${ON_THE_WAY}`)) return false;
  if (target.matches('body') && isDialogOpening()) return false;
  if (isWanted(key, target, isClicked)) return false;
  return isAwaited() ? /^\S$/.test(key) : /^(\S|Arrow\w+)$/.test(key) && isCursorInSight();
}

/** Whether a file dialog may be about to open, because a button is busy. */
const isDialogOpening = () => document.querySelector('.page [aria-busy]') !== null;

/** Whether the left and right arrows move between cells. In the middle of a score, they move between its digits. */
const isBetweenCells = () => /^(\w{2,}|[mxnl])$/i.test(ahead.at(-1)?.key ?? '');

/**
 * Whether the scores can still arrive. If loading them has failed, Tab is not kept for them, but moves the focus as usual.
 */
const isComing = () => shown?.grid.get().loadError === null;

/**
 * Whether the focused control needs the key itself. Arrows move through a list and between tabs. Letters choose from a list,
 * unless the teacher has opened it with the mouse.
 */
function isWanted(key: string, target: Element, isClicked: boolean): boolean {
  if (target.matches('select, [aria-current]')) return !isClicked || key.startsWith('Arrow');
  return target.matches('[role="tab"]') && /Left|Right/.test(key);
}

/**
 * Whether the teacher can see the cell under the cursor: it is neither scrolled away nor covered, and the sheet is not that
 * of the previous class, subject or period.
 */
function isCursorInSight(): boolean {
  const cell = document.querySelector('.scores .cursor');
  if (!cell || isAwaited()) return false;
  const { x, y, width, height } = cell.getBoundingClientRect();
  return cell.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}
