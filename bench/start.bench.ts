import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type Program, startProgram } from '../e2e/harness';
import { ownSwitches, startBrowser } from '../platform/browser/process';
import { type Figure, middle } from './figure';

const ROUNDS = 21;
/** Whatever starts is left alone until it is done, and then asked when that was. */
const UNDISTURBED_MS = 2000;

/** What a teacher waits for in the morning, beside a browser that is started the same way and shows one word. */
export default async function starting(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'orvane-start-'));
  await (await startProgram({ home, sample: 'measuring' })).quit();

  const ours: { begun: number; painted: number }[] = [];
  const browser: number[] = [];
  for (let round = 0; round <= ROUNDS; round += 1) {
    browser.push(await timeBareBrowser(join(home, 'bare')));
    ours.push(await timeProgram(home));
  }
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  // The first round warms up.
  const after = (moment: 'begun' | 'painted') => middle(ours.slice(1).map((round) => round[moment]));
  const yardstick = { what: 'the bare browser, to one word', value: middle(browser.slice(1)) };
  return [
    {
      what: 'From start to a usable roster in a year’s data',
      value: after('painted'),
      yardstick,
      mark: { times: 1.5 },
    },
    { what: 'Of that, before the page itself has arrived', value: after('begun'), yardstick },
  ];
}

/** Up to the last paint that brought more to read. */
async function timeProgram(home: string) {
  const program = await startProgram({ home, undisturbedMs: UNDISTURBED_MS });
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

async function timeBareBrowser(profile: string): Promise<number> {
  const page = `${profile}.html`;
  writeFileSync(page, '<!doctype html><title>Page</title><p>Page');
  const startedAt = Date.now();
  const { connection, close } = startBrowser(profile, [
    ...ownSwitches().add('headless').toArguments(),
    `--app=file://${page}`,
  ]);
  await pause(UNDISTURBED_MS);
  const { targetInfos } = await connection.send('Target.getTargets');
  const targetId = targetInfos.find(({ type }) => type === 'page')?.targetId ?? '';
  const { sessionId } = await connection.send('Target.attachToTarget', { targetId, flatten: true });
  const painted = `performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0].startTime`;
  const { result } = await connection.session(sessionId).send('Runtime.evaluate', { expression: painted });
  await close();
  return result.value - startedAt;
}
