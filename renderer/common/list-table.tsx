import { Fragment, type ReactNode, startTransition, useEffect, useState } from 'react';
import { intoSight } from './focus';

/** A column: its heading (empty over buttons), its cell in each row, and "figure" if it holds numbers. */
export type ListColumn<Row> = readonly [heading: string, cell: (row: Row) => ReactNode, kind?: 'figure'];

interface ListTableProps<Row> {
  /** For a screen reader. */
  label: string;
  columns: readonly ListColumn<Row>[];
  rows: readonly Row[];
  keyOf: (row: Row) => string;
  /** Whether this is the row of today, which is highlighted. */
  isCurrent?: (row: Row) => boolean;
  /** Returns what was opened from a row. It is shown below that row, as wide as the table. */
  below?: (row: Row) => ReactNode;
}

/** The number of rows in the first render. A window shows far fewer. */
const DRAWN_AT_ONCE = 150;

/** A table. Renders nothing if there are no rows. */
export function ListTable<Row>({ label, columns, rows, keyOf, isCurrent, below }: ListTableProps<Row>) {
  // In a very long list, the other rows are rendered a moment after the first ones.
  const [isWhole, setWhole] = useState(rows.length <= DRAWN_AT_ONCE);
  useEffect(() => startTransition(() => setWhole(true)), []);
  if (rows.length === 0) return null;
  return (
    <table className="list" aria-label={label}>
      <thead>
        <tr>
          {columns.map(([heading, , kind]) => (
            <th key={heading} scope="col" className={kind}>
              {heading || <span className="unseen">What to do</span>}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {(isWhole ? rows : rows.slice(0, DRAWN_AT_ONCE)).map((row) => {
          const opened = below?.(row);
          return (
            <Fragment key={keyOf(row)}>
              <tr aria-current={isCurrent?.(row) ? 'date' : undefined}>
                {columns.map(([heading, cell, kind]) => (
                  <td key={heading} className={kind}>
                    {cell(row)}
                  </td>
                ))}
              </tr>
              {opened && (
                <tr className="below" ref={intoSight}>
                  <td colSpan={columns.length}>{opened}</td>
                </tr>
              )}
            </Fragment>
          );
        })}
      </tbody>
    </table>
  );
}
