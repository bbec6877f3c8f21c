/*
 * Times each round of synchronous work and picks the middle of the sorted times: of 50, the 26th
 * shortest.
 */
import { performance } from 'node:perf_hooks';

/** The middle of many rounds, in milliseconds. */
export function median(rounds: number, work: () => void): number {
  const times = Array.from({ length: rounds }, () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  }).sort((a, b) => a - b);
  return Number((times[Math.floor(rounds / 2)] ?? 0).toFixed(2));
}
