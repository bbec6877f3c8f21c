import { useEffect, useLayoutEffect } from 'react';
import { typeIntoDialog } from './dialog-keys';
import { pressKey, type Stroke, typeAhead } from './grid-keys';
import type { Grid } from './grid-model';

/** The grid on the screen: null where there is none, undefined while the screen opens. */
let shown: { grid: Grid; focusTable: () => void } | null | undefined;
/**
 * What was typed while its scores were on their way: the first ones, or those of another class, subject or period. Likewise
 * what was typed for a dialog that was not there yet, or for the scores behind one that was being saved.
 */
let ahead: Stroke[] = [];
/**
 * Meanwhile she did something that cannot be carried on, such as a click into the old scores, or on a tab with scores for the
 * one before still waiting. Nobody knows which cell her next keys are meant for, until she sees it and clicks.
 */
let isAstray = false;

/**
 * Whoever comes to the gradebook types at once, though the focus is still on its heading, or on the tab, list or button
 * over the grid that she has clicked. The grid never takes it by itself, since she may be at work elsewhere when the
 * scores arrive: it hears the keys that nobody else wants, from the moment the screen opens.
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

/** Such a key only changes what the next one writes: some keyboards have the figures behind Shift. */
const WRITES_NOTHING_ALONE = /^(Shift|Control|AltGraph|CapsLock|NumLock|Dead)$/;

/** What she clicks on her way to the scores; the sidebar leaves itself the focus when she clicks there twice. */
const ON_THE_WAY = '.one-window :is(button, select), [aria-current="page"]';

/** Sends them to this grid, and first what was typed before it had its scores. */
export function useHeardKeys(grid: Grid, focusTable: () => void): void {
  const { dialog } = grid.get();
  const hasScores = isUpToDate(grid);
  useLayoutEffect(() => {
    shown = { grid, focusTable };
    return () => {
      shown = null;
    };
  }, [grid, focusTable]);
  // Before the next press can come between.
  useLayoutEffect(() => {
    if (!hasScores || dialog || ahead.length === 0) return;
    // What names a button works without its cell.
    const first = isCursorInSight() ? 0 : ahead.findIndex(({ ctrl }) => ctrl);
    const strokes = first < 0 ? [] : ahead.slice(first);
    if (strokes.length > 0) focusTable();
    ahead = typeAhead(grid, strokes);
  }, [grid, focusTable, hasScores, dialog]);
  // Once the dialog has put the focus into its first field.
  useEffect(() => {
    if (!hasScores || !dialog || ahead.length === 0) return;
    // A field takes in one letter after the other only when nothing is being drawn.
    queueMicrotask(() => {
      ahead = typeIntoDialog(ahead);
    });
  }, [hasScores, dialog]);
}

/** Says whether it was of use. */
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

/** In its dialog, with the focus there or on nothing: the scores take over once it is on file. */
const isAssignmentSaved = (target: Element) =>
  document.querySelector('[aria-busy] :is(#assignment-name, #removal-reason)') !== null &&
  target.matches('body, [aria-busy] *');

/** Not Enter at first, which she has pressed once too often, and Escape hides the screen at once. */
const isForLater = (key: string) => key !== 'Escape' && (ahead.length > 0 || key !== 'Enter');

/** Such a key works wherever a press on its button would, but a field that is typed into has its own. */
function isNamedByButton(key: string, target: Element): boolean {
  if (target.matches('input, textarea')) return false;
  return /^(n|e|delete)$/i.test(key) || (/^z$/i.test(key) && (ahead.length > 0 || isCursorInSight()));
}

/** Not Enter at first, which may have been meant for the button that led here, nor what clears a cell. */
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

/** That of a file, for a button at work. */
const isDialogOpening = () => document.querySelector('.page [aria-busy]') !== null;

/** In the middle of a score, the arrows to the sides go from figure to figure. */
const isBetweenCells = () => /^(\w{2,}|[mxnl])$/i.test(ahead.at(-1)?.key ?? '');

/** Where no scores come, Tab must lead on. */
const isComing = () => shown?.grid.get().loadError === null;

/** Arrows go through a list and from tab to tab, and letters choose from a list that was not opened with the mouse. */
function isWanted(key: string, target: Element, isClicked: boolean): boolean {
  if (target.matches('select, [aria-current]')) return !isClicked || key.startsWith('Arrow');
  return target.matches('[role="tab"]') && /Left|Right/.test(key);
}

/** Neither scrolled away nor covered, nor still of the class, subject or period before. */
function isCursorInSight(): boolean {
  const cell = document.querySelector('.scores .cursor');
  if (!cell || isAwaited()) return false;
  const { x, y, width, height } = cell.getBoundingClientRect();
  return cell.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}
