import type { ItemKind } from './kinds';

/** The grid of a room: columns count from the left, rows from the front, both from 0. */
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

/** The order in which things are drawn, so that what is small lies on what is large. */
export const largeFirst = <T extends Block>(items: readonly T[]): T[] =>
  items.toSorted((a, b) => b.width * b.height - a.width * a.height);

interface Furnished {
  gridCols: number;
  gridRows: number;
  items: readonly Block[];
  seats: readonly Cell[];
}

/** How many columns and rows it takes to draw a room. Furniture can stand beyond its grid, and is never cut off. */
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

/** Children sit at these; everything else is only there. */
export const isForSitting = (kind: ItemKind) => kind === 'desk' || kind === 'pair' || kind === 'table';

/** What is written on an item. */
export const captionOf = ({ label, kind }: { label: string | null; kind: ItemKind }) =>
  label ?? kind.replace('-', ' ');
