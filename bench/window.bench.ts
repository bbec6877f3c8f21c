import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ownSwitches, startBrowser } from '../platform/browser/process';
import { openTestWindows } from '../platform/testing';

const ROUNDS = 5;
const PAGE = '<!doctype html><title>Page</title>';

/** A first window with its bridge, beside the same browser on the same page with nothing of ours around it. */
export default {
  name: 'A window and its calls',
  async run() {
    const [ours, bare, calls]: [number[], number[], number[]] = [[], [], []];
    for (let round = 0; round < ROUNDS; round += 1) {
      bare.push(await timeBareBrowser());
      const start = performance.now();
      const windows = await openTestWindows({ 'index.html': PAGE });
      const window = windows.openWindow();
      await window.load(windows.address('index.html'));
      ours.push(performance.now() - start);
      const thousandCalls = `const start = performance.now();
        for (let i = 0; i < 1000; i += 1) await wire.call('nothing');
        return (performance.now() - start) / 1000;`;
      calls.push((await windows.run(window, thousandCalls)) as number);
      await windows.close();
    }
    return [
      { step: 'from nothing to a loaded page', ms: middle(ours) },
      { step: 'yardstick: the bare browser', ms: middle(bare) },
      { step: 'a call from the page and its answer', ms: middle(calls) },
    ];
  },
};

async function timeBareBrowser(): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-bare-'));
  const page = join(folder, 'index.html');
  writeFileSync(page, PAGE);
  const start = performance.now();
  const browser = startBrowser(folder, [
    ...ownSwitches().add('headless').toArguments(),
    `--app=file://${page}`,
  ]);
  const { connection } = browser;
  const attached = new Promise<string>((resolve) => {
    connection.on('Target.attachedToTarget', ({ sessionId }) => resolve(sessionId));
  });
  void connection.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: [{ type: 'page' }],
  });
  const opened = connection.session(await attached);
  for (let state = ''; state !== 'Page complete'; ) {
    const expression = "document.title + ' ' + document.readyState";
    state = (await opened.send('Runtime.evaluate', { expression })).result.value;
  }
  const took = performance.now() - start;
  await browser.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  return took;
}

const middle = (times: number[]) => Number(times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]?.toFixed(2));
