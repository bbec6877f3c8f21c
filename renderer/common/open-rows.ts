import { useState } from 'react';

/**
 * Holds the rows of a list whose forms are open. Several can be open: a new one closes no form with unsaved text, and a late
 * answer closes only its own form.
 */
export function useOpenRows<Row extends { id: string } = { id: string }>() {
  const [rows, setRows] = useState<readonly Row[]>([]);
  return {
    /** Each row as it was when its form was opened. */
    rows,
    has: ({ id }: Row) => rows.some((row) => row.id === id),
    open: (opened: Row) => setRows((all) => [...all.filter(({ id }) => id !== opened.id), opened]),
    close: (closed: Row) => setRows((all) => all.filter(({ id }) => id !== closed.id)),
  };
}
