import { type RefCallback, useCallback, useInsertionEffect, useLayoutEffect, useRef } from 'react';
import { lastHalfTyped } from './half-typed';
import { rowsWithoutPlaceholders } from './interactions/row-placeholder';

/**
 * For a list that shows other rows when the teacher chooses another class, date or filter above it. A row with unsaved text
 * stays in the list, hidden, and is shown again with its text. Each row has to be one child of the `list` element, which has
 * to be there even if it is empty.
 */
export function useKeepUnsavedRows<Row extends { id: string }>(
  shown: readonly Row[],
): { rows: readonly Row[]; list: RefCallback<HTMLElement> } {
  const place = useRef<HTMLElement>(null);
  const drawn = useRef<readonly Row[]>([]);
  const ids = new Set(shown.map(({ id }) => id));
  const left = drawn.current.filter(({ id }, at) => {
    const row = !ids.has(id) && rowsWithoutPlaceholders(place.current)[at];
    return row && lastHalfTyped(row);
  });
  const rows = [...shown, ...left];

  // An insertion effect, because the list can also change while another tab hides it. React then runs no other effects.
  useInsertionEffect(() => {
    drawn.current = rows;
  });
  const list = useCallback((here: HTMLElement | null) => {
    // Null while another tab hides the list. The rows are still read from its element then.
    if (here) place.current = here;
  }, []);
  useLayoutEffect(() => {
    for (const [at, row] of rowsWithoutPlaceholders(place.current).entries())
      row.toggleAttribute('hidden', at >= shown.length);
  });
  return { rows, list };
}
