import { useEffect, useLayoutEffect } from 'react';
import { pressKey, type Stroke, typeAhead } from './grid-keys';
import type { Grid } from './grid-model';

/** The grid on the screen: null where there is none, undefined while the screen opens. */
let shown: { grid: Grid; focusTable: () => void } | null | undefined;
/** What was typed while its scores were on their way: the first ones, or those of another class, subject or period. */
let ahead: Stroke[] = [];
/**
 * Meanwhile she did something that cannot be carried on, such as a click into the old scores. Nobody knows which cell her
 * next keys are meant for, until she clicks again.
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
      ahead = [];
      isAstray = isAwaited() && !clicked;
    };
    const onKey = (event: KeyboardEvent) => {
      const { key, shiftKey: shift, repeat: held } = event;
      // Some keyboards have the figures behind Shift.
      if (key === 'Shift' || key === 'Control') return;
      const ctrl = event.ctrlKey || event.metaKey;
      const target = event.target as Element;
      const isFree =
        !event.altKey &&
        !document.querySelector('[aria-modal="true"]') &&
        (ctrl ? isNamedByButton(key, target) : isUnclaimed(key, target, target === clicked));
      clicked = null;
      if (isFree && hear({ key, ctrl, shift, held })) event.preventDefault();
      else {
        isAstray ||= ahead.length > 0 || (isFree && ctrl && isAwaited());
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

/** What she clicks on her way to the scores; the sidebar leaves itself the focus when she clicks there twice. */
const ON_THE_WAY = '.one-window :is(button, select), [aria-current="page"]';

/** Sends them to this grid, and first what was typed before it had its scores. */
export function useHeardKeys(grid: Grid, focusTable: () => void): void {
  const hasScores = isUpToDate(grid);
  useLayoutEffect(() => {
    shown = { grid, focusTable };
    if (hasScores && ahead.length > 0) {
      if (isCursorInSight()) {
        focusTable();
        typeAhead(grid, ahead);
      }
      ahead = [];
    }
    return () => {
      shown = null;
    };
  }, [grid, focusTable, hasScores]);
}

/** Says whether it was of use. */
function hear(stroke: Stroke): boolean {
  if (isAwaited() && !stroke.ctrl) {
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

/** Such a key works wherever a press on its button would, but a field that is typed into has its own. */
function isNamedByButton(key: string, target: Element): boolean {
  if (target.matches('input, textarea')) return false;
  return /^(n|e|delete)$/i.test(key) || (/^z$/i.test(key) && isCursorInSight());
}

/** Not Enter at first, which may have been meant for the button that led here, nor what clears a cell. */
function isUnclaimed(key: string, target: Element, isClicked: boolean): boolean {
  if (isAstray || !target.matches(`body, main h1, ${ON_THE_WAY}`)) return false;
  if (target.matches('body') && isDialogOpening()) return false;
  if (ahead.length > 0)
    return /^(\S|Arrow(Up|Down)|Enter|Backspace)$/.test(key) || (key === 'Tab' && isComing());
  if (isWanted(key, target, isClicked)) return false;
  return isAwaited() ? /^\S$/.test(key) : /^(\S|Arrow\w+)$/.test(key) && isCursorInSight();
}

/** That of a file, for a button at work. */
const isDialogOpening = () => document.querySelector('.page [aria-busy]') !== null;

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
