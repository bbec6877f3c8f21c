/** One row of the table that `npm run bench` prints. */
export interface Figure {
  what: string;
  value: number;
  /** If absent, milliseconds. */
  unit?: 'MB' | 'statements';
  /** Simpler work to compare with, measured in the same run and unit. */
  yardstick?: { what: string; value: number };
  /** The highest value allowed: a number in the same unit, or a multiple of the yardstick. */
  mark?: { atMost: number } | { times: number };
}

export const middle = (values: readonly number[]): number =>
  [...values].sort((a, b) => a - b)[values.length >> 1] ?? 0;

/** Runs `work` several times, and returns the median time in milliseconds. */
export function median(rounds: number, work: () => void): number {
  return middle(
    Array.from({ length: rounds }, () => {
      const start = performance.now();
      work();
      return performance.now() - start;
    }),
  );
}
