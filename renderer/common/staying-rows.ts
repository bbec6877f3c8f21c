import { type RefCallback, useCallback, useInsertionEffect, useLayoutEffect, useRef } from 'react';
import { rowsOf } from './gone-rows';
import { lastHalfTyped } from './half-typed';

/**
 * For a list that shows other rows once another class, date or filter is chosen above it. A row that she left half typed
 * stays in it, out of sight, and comes back as it was. Each row is one element of `list`, which stands there even when empty.
 */
export function useStayingRows<Row extends { id: string }>(
  shown: readonly Row[],
): { rows: readonly Row[]; list: RefCallback<HTMLElement> } {
  const place = useRef<HTMLElement>(null);
  const drawn = useRef<readonly Row[]>([]);
  const ids = new Set(shown.map(({ id }) => id));
  const left = drawn.current.filter(({ id }, at) => {
    const row = !ids.has(id) && rowsOf(place.current)[at];
    return row && lastHalfTyped(row);
  });
  const rows = [...shown, ...left];

  // Behind another tab the list changes as well, but has no other effects and no ref.
  useInsertionEffect(() => {
    drawn.current = rows;
  });
  const list = useCallback((here: HTMLElement | null) => {
    if (here) place.current = here;
  }, []);
  useLayoutEffect(() => {
    for (const [at, row] of rowsOf(place.current).entries())
      row.toggleAttribute('hidden', at >= shown.length);
  });
  return { rows, list };
}
