/*
 * Runs a print job several times with a real print engine and takes two times from the same runs.
 * One clock covers the whole job. The other sits inside the hidden windows that the engine asks
 * for, and covers only their `printToPDF`.
 */
import { performance } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import { PrintEngine } from '../main/print/engine';
import { openRealPaper } from '../main/print/testing/window';
import type { Window } from '../platform/types';
import { type Figure, middle } from './figure';

const ROUNDS = 9;

/** Measures the whole way to a PDF. The yardstick is the browser's part of it: turning the finished page into a PDF. */
export async function measurePaper(
  what: string,
  make: (engine: PrintEngine) => Promise<unknown>,
): Promise<Figure> {
  const paper = openRealPaper(fileURLToPath(new URL('../..', import.meta.url)));
  const [whole, browserAlone]: [number[], number[]] = [[], []];
  const timed = (window: Window): Window => {
    const { printToPDF } = window;
    // Replaces the method on the window itself, so the engine gets the timed one without knowing.
    // `call` keeps `this` as the window. Each call adds one time, so a job that prints twice adds
    // two.
    window.printToPDF = async (options) => {
      const start = performance.now();
      const pdf = await printToPDF.call(window, options);
      browserAlone.push(performance.now() - start);
      return pdf;
    };
    return window;
  };
  const engine = new PrintEngine({
    ...paper.needs,
    // Comes after the spread, so that it replaces the factory in `paper.needs`.
    createHiddenWindow: () => timed(paper.needs.createHiddenWindow()),
  });
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now();
    await make(engine);
    whole.push(performance.now() - start);
  }
  await paper.close();
  return {
    what,
    value: middle(whole),
    yardstick: { what: 'finished page to PDF', value: middle(browserAlone) },
    mark: { times: 2 },
  };
}
