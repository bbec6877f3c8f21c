import { Fragment, type ReactNode, startTransition, useEffect, useState } from 'react';
import { intoSight } from './focus';

/** The heading (none over buttons), what stands below it in each row, and whether that is a number. */
export type ListColumn<Row> = readonly [heading: string, cell: (row: Row) => ReactNode, kind?: 'figure'];

interface ListTableProps<Row> {
  /** For a screen reader. */
  label: string;
  columns: readonly ListColumn<Row>[];
  rows: readonly Row[];
  keyOf: (row: Row) => string;
  /** The row of today. */
  isCurrent?: (row: Row) => boolean;
  /** What was opened from a row, as wide as the table. */
  below?: (row: Row) => ReactNode;
}

/** Many more than a window shows. */
const DRAWN_AT_ONCE = 150;

/** The same facts about many, compared down a column. Draws nothing without rows. */
export function ListTable<Row>({ label, columns, rows, keyOf, isCurrent, below }: ListTableProps<Row>) {
  // The end of a very long list follows a moment after its beginning.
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
