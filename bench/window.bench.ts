/*
 * Opens a test window and times two loops of equal length, one inside the page and one from here.
 * Each figure is the mean time of a single round trip.
 */
import { openTestWindows } from '../platform/testing';
import type { Figure } from './figure';

const CALLS = 1000;

/** Measures a call from a page. The yardstick is a simple question to the browser over the same pipe. */
export default async function calling(): Promise<Figure[]> {
  const windows = await openTestWindows({ 'index.html': '<!doctype html><title>Page</title>' });
  const window = windows.openWindow();
  await window.load(windows.address('index.html'));
  // The loop and its clock run in the page, so the trip of `run` itself is not counted. Each call
  // waits for the last: 1000 calls in 250 ms give 0.25.
  const call = await windows.run(
    window,
    `const start = performance.now();
       for (let i = 0; i < ${CALLS}; i += 1) await wire.call('nothing');
       return (performance.now() - start) / ${CALLS};`,
  );
  const start = performance.now();
  for (let i = 0; i < CALLS; i += 1) await windows.displays();
  const question = (performance.now() - start) / CALLS;
  await windows.close();
  return [
    {
      what: 'A call from a page and its answer',
      value: Number(call),
      yardstick: { what: 'a question to the browser', value: question },
      mark: { atMost: 1 },
    },
  ];
}
