// biome-ignore-all lint/suspicious/noArrayIndexKey: two rows can read the same, and nothing on paper moves
import type { ReactNode } from 'react';

/**
 * A column has a heading, a function that draws its cells, and a class: "figure" for numbers, "tick" for pen marks, or one
 * of the template's own. Without the function, the cells are empty, to write in.
 */
export type Column<Row> = readonly [
  heading: ReactNode,
  cell?: ((row: Row) => ReactNode) | null,
  className?: string,
];

interface TableProps<Row> {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  /** Printed below the headings if there are no rows. */
  empty?: ReactNode;
  /** Adds a last row with this label, and the sum in the last column. */
  total?: readonly [label: ReactNode, sum: ReactNode];
  className?: string;
}

/** The first column contains the heading of each row. */
export function Table<Row>({ columns, rows, empty, total, className }: TableProps<Row>) {
  return (
    <table className={className}>
      <thead>
        <tr>
          {columns.map(([heading, , name], index) => (
            <th key={index} scope="col" className={name}>
              {heading}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => (
          <tr key={index}>
            {columns.map(([, cell, name], at) =>
              at === 0 ? (
                <th key={at} scope="row" className={name}>
                  {cell?.(row)}
                </th>
              ) : (
                <td key={at} className={name}>
                  {cell?.(row)}
                </td>
              ),
            )}
          </tr>
        ))}
        {rows.length === 0 && empty && (
          <tr>
            <td colSpan={columns.length}>{empty}</td>
          </tr>
        )}
        {total && (
          <tr>
            <th colSpan={columns.length - 1} scope="row">
              {total[0]}
            </th>
            <td className={columns.at(-1)?.[2]}>
              <b>{total[1]}</b>
            </td>
          </tr>
        )}
      </tbody>
    </table>
  );
}

interface FactsProps {
  rows: readonly (readonly [word: ReactNode, value: ReactNode] | false | null | undefined | '')[];
  className?: string;
}

/** Prints a label and a value on each line. Skips rows that are false, null or empty. */
export const Facts = ({ rows, className = '' }: FactsProps) => (
  <table className={`facts ${className}`}>
    <tbody>
      {rows.map(
        (fact, index) =>
          fact && (
            <tr key={index}>
              <th scope="row">{fact[0]}</th>
              <td>{fact[1]}</td>
            </tr>
          ),
      )}
    </tbody>
  </table>
);
