import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type Program, startProgram } from '../e2e/harness';
import { ownSwitches, startBrowser } from '../platform/browser/process';

const ROUNDS = 9;
const CHILDREN = 28;
/** Whatever starts is left alone until it is done, and then asked when that was. */
const UNDISTURBED_MS = 3000;

/** What a teacher waits for in the morning, beside a bare script that opens the browser on one word. */
export default {
  name: `From start to a roster of ${CHILDREN} that can be used: at most 1.5 times the yardstick`,
  async run() {
    const home = mkdtempSync(join(tmpdir(), 'orvane-start-'));
    await setUpClass(home);
    const [ours, browser, node]: [number[], number[], number[]] = [[], [], []];
    // The first round warms up.
    for (let round = 0; round <= ROUNDS; round += 1) {
      browser.push(await timeBareBrowser(join(home, 'bare')));
      node.push(timeNode());
      ours.push(await timeProgram(home));
    }
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    return [
      { step: 'the program', ms: middle(ours) },
      { step: 'yardstick: Node.js, then the bare browser', ms: middle(node) + middle(browser) },
      { step: 'of which the browser', ms: middle(browser) },
    ];
  },
};

async function setUpClass(home: string): Promise<void> {
  const program = await startProgram({ home });
  const id = async (channel: string, payload: unknown) => {
    const reply = await program.call(channel, payload);
    if (!reply.ok) throw new Error(reply.error);
    return (reply.data as { id: string }).id;
  };
  await id('firstrun:create', { passphrase: 'copper lantern meadow violin' });
  await id('firstrun:acknowledge-card', { acknowledged: true, withoutPrinting: true });
  const yearId = await id('year:create', {
    label: '2026–27',
    startDate: '2026-08-24',
    endDate: '2027-06-11',
  });
  const sectionId = await id('section:create', {
    yearId,
    name: 'Room 12',
    gradeLevel: '4',
    isHomeroom: true,
  });
  for (let child = 1; child <= CHILDREN; child += 1) {
    await id('student:create', { first_name: 'Child', last_name: `No. ${child}`, yearId, sectionId });
  }
  await program.quit();
}

/** Up to the last paint that brought more to read. */
async function timeProgram(home: string): Promise<number> {
  const program = await startProgram({ home, undisturbedMs: UNDISTURBED_MS });
  const painted = await lastPaint(program);
  await program.quit();
  return painted - program.startedAt;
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

function timeNode(): number {
  const start = performance.now();
  spawnSync(process.execPath, ['-e', '0']);
  return performance.now() - start;
}

const middle = ([, ...times]: number[]) =>
  Math.round(times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)] ?? 0);
