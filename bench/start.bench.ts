import { cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { type Program, startProgram } from '../e2e/harness';
import { type Figure, middle } from './figure';

const ROUNDS = 21;
/** The benchmark connects to the program only after this time, so that it does not disturb the start. */
const UNDISTURBED_MS = 2000;

/** Measures how long a teacher waits in the morning. The yardstick is the same program with a page of one word. */
export default async function starting(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'orvane-start-'));
  await (await startProgram({ home, sample: 'measuring' })).quit();
  const oneWord = programWithOneWord(join(home, 'one-word'));

  const ours: Start[] = [];
  const bare: Start[] = [];
  for (let round = 0; round <= ROUNDS; round += 1) {
    bare.push(await timeProgram(home, oneWord));
    ours.push(await timeProgram(home));
  }
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  // The first round is only a warm-up.
  const after = (starts: Start[], moment: keyof Start) =>
    middle(starts.slice(1).map((start) => start[moment]));
  const yardstick = { what: 'the same program, to one word', value: after(bare, 'painted') };
  return [
    {
      what: 'From start to a usable roster in a year’s data',
      value: after(ours, 'painted'),
      yardstick,
      // A little above the present value, so that a slower start is noticed.
      mark: { times: 1.45 },
    },
    { what: 'Of that, before the page itself has arrived', value: after(ours, 'begun'), yardstick },
  ];
}

function programWithOneWord(folder: string): string {
  mkdirSync(folder);
  for (const part of ['dist', 'db', 'package.json', 'tsconfig.json'])
    cpSync(part, join(folder, part), { recursive: true });
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  writeFileSync(join(folder, 'dist/pages/index.html'), '<!doctype html><title>Page</title><p>Page');
  return folder;
}

interface Start {
  begun: number;
  painted: number;
}

/** Starts the program once. `painted` is when the page's largest content was painted. */
async function timeProgram(home: string, folder?: string): Promise<Start> {
  const program = await startProgram({ home, program: folder, undisturbedMs: UNDISTURBED_MS });
  const painted = await lastPaint(program);
  const begun = await program.page.evaluate(() => {
    const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    return performance.timeOrigin + (load?.responseEnd ?? 0);
  });
  await program.quit();
  return { begun: begun - program.startedAt, painted: painted - program.startedAt };
}

function lastPaint({ page }: Program): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((paints) => {
          const times = paints.getEntries().map(({ startTime }) => startTime);
          resolve(performance.timeOrigin + Math.max(...times));
        }).observe({ type: 'largest-contentful-paint', buffered: true });
      }),
  );
}
