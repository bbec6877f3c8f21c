import type { ItemKind } from './kinds';

/** A cell in the grid of a room. Columns count from the left and rows from the front, both from 0. */
export interface Cell {
  col: number;
  row: number;
}

export interface Block extends Cell {
  width: number;
  height: number;
}

export const covers = ({ col, row, width, height }: Block, cell: Cell) =>
  cell.col >= col && cell.col < col + width && cell.row >= row && cell.row < row + height;

/** Returns the items in the order in which they are drawn. Small ones come last, so that large ones do not cover them. */
export const largeFirst = <T extends Block>(items: readonly T[]): T[] =>
  items.toSorted((a, b) => b.width * b.height - a.width * a.height);

interface Furnished {
  gridCols: number;
  gridRows: number;
  items: readonly Block[];
  seats: readonly Cell[];
}

/**
 * Returns how many columns and rows are needed to draw a room. Furniture can be outside of its grid, and is never cut off.
 */
export function roomSize({ gridCols, gridRows, items, seats }: Furnished): { cols: number; rows: number } {
  return {
    cols: Math.max(
      gridCols,
      ...items.map(({ col, width }) => col + width),
      ...seats.map(({ col }) => col + 1),
    ),
    rows: Math.max(
      gridRows,
      ...items.map(({ row, height }) => row + height),
      ...seats.map(({ row }) => row + 1),
    ),
  };
}

export const isForSitting = (kind: ItemKind) => kind === 'desk' || kind === 'pair' || kind === 'table';

export const captionOf = ({ label, kind }: { label: string | null; kind: ItemKind }) =>
  label ?? kind.replace('-', ' ');
