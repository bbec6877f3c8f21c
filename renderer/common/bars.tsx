import type { ReactNode } from 'react';

/** A progress bar. It is hidden from screen readers, because the text beside it says the same. */
export function Bar({ percent, title }: { percent: number; title?: string }) {
  return (
    <span className="bar-track" title={title} aria-hidden="true">
      <span style={{ width: `${Math.min(Math.max(percent, 0), 100)}%` }} />
    </span>
  );
}

interface BarRowsProps {
  /** What the bars compare, for a screen reader. */
  label: string;
  rows: readonly { key: string; label?: ReactNode; value: number; figure: ReactNode }[];
}

/** A bar chart with one row for each value. The length of a bar is relative to the largest value. */
export function BarRows({ label, rows }: BarRowsProps) {
  const largest = Math.max(0, ...rows.map(({ value }) => value));
  return (
    <ul className="bar-rows" aria-label={label}>
      {rows.map((row) => (
        <li key={row.key}>
          <span>{row.label ?? row.key}</span>
          <span className="bar-and-figure">
            <span style={{ width: `${largest === 0 ? 0 : Math.round((row.value / largest) * 100)}%` }} />
            <b>{row.figure}</b>
          </span>
        </li>
      ))}
    </ul>
  );
}
