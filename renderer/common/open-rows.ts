import { useState } from 'react';

/**
 * The rows of a list whose form is open. Each opens and closes by itself: the next one opens beside what is half typed, and
 * an answer that comes late closes only its own.
 */
export function useOpenRows<Row extends { id: string } = { id: string }>() {
  const [rows, setRows] = useState<readonly Row[]>([]);
  return {
    /** As each was when its form was opened. */
    rows,
    has: ({ id }: Row) => rows.some((row) => row.id === id),
    open: (opened: Row) => setRows((all) => [...all.filter(({ id }) => id !== opened.id), opened]),
    close: (closed: Row) => setRows((all) => all.filter(({ id }) => id !== closed.id)),
  };
}
