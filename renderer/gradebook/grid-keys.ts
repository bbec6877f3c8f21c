import type { ScoreStatus } from '../../shared/grades/math';
import { isMarkLabel } from '../../shared/grades/scales';
import type { Grid } from './grid-model';

export const STATUS_KEYS: Record<string, ScoreStatus> = { m: 'missing', x: 'excused', n: 'not-assessed' };

interface Stroke {
  key: string;
  ctrl: boolean;
  shift: boolean;
}

type Move = [rows: number, columns: number];

const MOVES: Record<string, Move> = {
  ArrowDown: [1, 0],
  ArrowUp: [-1, 0],
  ArrowRight: [0, 1],
  ArrowLeft: [0, -1],
};

/** The keys of the grid while no cell is being edited. Says whether it used the key. */
export function pressKey(grid: Grid, stroke: Stroke): boolean {
  const { sheet, behind, editor } = grid.get();
  if (!sheet || behind || editor) return false;
  return stroke.ctrl ? command(grid, stroke) || moveOrEdit(grid, stroke) : type(grid, stroke);
}

function command(grid: Grid, { key, shift }: Stroke): boolean {
  const act = {
    z: grid.undo,
    d: () => grid.fillFrom(shift ? 0 : grid.get().cursor.row),
    n: () => grid.openDialog('new'),
    e: () => grid.openDialog('correct'),
    delete: () => grid.openDialog('remove'),
  }[key.toLowerCase()];
  act?.();
  return act !== undefined;
}

function moveOrEdit(grid: Grid, { key, shift }: Stroke): boolean {
  const move: Move | undefined = key === 'Tab' ? [0, shift ? -1 : 1] : MOVES[key];
  if (move) grid.moveBy(...move);
  else if (key === 'Enter') grid.edit();
  else if (key === 'Delete' || key === 'Backspace') grid.clearCursorCell();
  else return false;
  return true;
}

function type(grid: Grid, stroke: Stroke): boolean {
  if (moveOrEdit(grid, stroke)) return true;
  const { key } = stroke;
  const letter = key.toLowerCase();
  const cell = grid.cursorCell();

  const status = STATUS_KEYS[letter];
  if (status) {
    if (cell) {
      grid.write([{ ...cell.id, status }]);
      grid.moveBy(1, 0);
    }
    return true;
  }
  if (letter === 'l') {
    const { earned = null, status = null, late = false } = cell?.score ?? {};
    if (cell && (earned !== null || status)) {
      grid.write([{ ...cell.id, earned, status, late: !late }]);
    }
    return true;
  }
  const { scale } = grid.get().sheet ?? {};
  if (/^[0-9.]$/.test(key) || (scale && isMarkLabel(key, scale))) {
    grid.edit(key);
    return true;
  }
  return false;
}
