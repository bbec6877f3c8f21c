/** The print page reports through its window's title that it is drawn, so it needs no IPC channel for that. */

export const PRINT_WINDOW_TITLE = 'Orvane — print';

const PREFIX = 'tarnlet-print:rendered:';

export function renderMarker(pagesNotMade: number): string {
  if (!Number.isInteger(pagesNotMade) || pagesNotMade < 0) {
    throw new Error(`pagesNotMade must be a non-negative integer, got ${pagesNotMade}`);
  }
  return PREFIX + pagesNotMade;
}

export function parseRenderMarker(title: unknown): { pagesNotMade: number } | undefined {
  if (typeof title !== 'string' || !title.startsWith(PREFIX)) return undefined;
  const count = title.slice(PREFIX.length);
  return /^\d+$/.test(count) ? { pagesNotMade: Number(count) } : undefined;
}
