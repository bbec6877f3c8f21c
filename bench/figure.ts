/** One row of the table that `npm run bench` prints. */
export interface Figure {
  what: string;
  value: number;
  /** Milliseconds unless said otherwise. */
  unit?: 'MB' | 'statements';
  /** Measured in the same run, in the same unit. */
  yardstick?: { what: string; value: number };
  /** The most it may be: in its unit, or as a multiple of the yardstick. */
  mark?: { atMost: number } | { times: number };
}

export const middle = (values: readonly number[]): number =>
  [...values].sort((a, b) => a - b)[values.length >> 1] ?? 0;

/** The middle of many rounds, in milliseconds. */
export function median(rounds: number, work: () => void): number {
  return middle(
    Array.from({ length: rounds }, () => {
      const start = performance.now();
      work();
      return performance.now() - start;
    }),
  );
}
