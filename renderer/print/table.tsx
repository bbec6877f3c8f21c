// biome-ignore-all lint/suspicious/noArrayIndexKey: two rows can read the same, and nothing on paper moves
import type { ReactNode } from 'react';

/** The heading, what stands below it in each row, and a class: "figure" for numbers, or one of the template's own. */
export type Column<Row> = readonly [heading: ReactNode, cell: (row: Row) => ReactNode, className?: string];

interface TableProps<Row> {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  className?: string;
}

/** A list on paper. Its first column says what each row is about. */
export function Table<Row>({ columns, rows, className }: TableProps<Row>) {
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
                  {cell(row)}
                </th>
              ) : (
                <td key={at} className={name}>
                  {cell(row)}
                </td>
              ),
            )}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
