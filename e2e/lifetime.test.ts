import { type Dirent, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { processesNaming, unlessGone } from '../platform/testing';
import { type StartOptions, startProgram } from './harness';

/** How the program starts and ends, whatever happens to it. */

async function start(options?: StartOptions) {
  const program = await startProgram(options);
  onTestFinished(async () => void (await program.quit()));
  return program;
}

test('a second copy brings the first one forward, and quitting leaves no process', async () => {
  const program = await start();
  const browser = await program.page.context().newCDPSession(program.page);
  const { windowId } = await browser.send('Browser.getWindowForTarget');
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
  expect(await program.startAgain()).toBe(0);
  await expect
    .poll(async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState)
    .toBe('normal');

  expect(processesNaming(program.home)).not.toEqual([]);
  expect(await program.quit()).toBe(0);
  // The browser's helper processes end a moment after the browser.
  await expect.poll(() => processesNaming(program.home)).toEqual([]);
});

test('nothing typed lies outside the database, not even after everything was killed', async () => {
  const { page, home, pid, ended } = await start();
  const name = 'Zebulon Quackenbush';
  await page.evaluate((title) => {
    document.title = title;
    document.body.append(document.createElement('textarea'));
  }, name);
  await page.locator('textarea').fill(name);
  // Unless the program prevents it, the browser saves its pages' content every few seconds, and when a page crashes.
  await setTimeout(4000);
  const tools = await page.context().newCDPSession(page);
  tools.send('Page.crash').catch(() => undefined);
  await setTimeout(1000);
  process.kill(pid, 'SIGKILL');
  await ended;
  await expect.poll(() => processesNaming(home)).toEqual([]);
  // Files and folders of other programs in `/dev/shm` can disappear meanwhile.
  const filesIn = (folder: string): Dirent[] =>
    (unlessGone(() => readdirSync(folder, { withFileTypes: true })) ?? []).flatMap((entry) =>
      entry.isDirectory() ? filesIn(join(folder, entry.name)) : entry.isFile() ? entry : [],
    );
  const files = [home, '/dev/shm'].flatMap(filesIn);
  const holding = files.filter((file) => {
    const content = unlessGone(() => readFileSync(join(file.parentPath, file.name)));
    return [Buffer.from(name), Buffer.from(name, 'utf16le')].some((text) => content?.includes(text));
  });
  expect(holding.map((file) => file.name)).toEqual([]);
  expect(files.filter((file) => file.name.endsWith('.dmp'))).toEqual([]);
});

test('opened again while it puts its things away, it waits and takes over', async () => {
  const home = mkdtempSync(join(tmpdir(), 'again-'));
  onTestFinished(() => rmSync(home, { recursive: true, force: true, maxRetries: 5 }));
  const program = await start({ home });
  process.kill(program.pid, 'SIGTERM');
  const knock = join(home, 'data/chromium-profile/instance/knock');
  await expect.poll(() => existsSync(knock), { interval: 1 }).toBe(false);
  process.kill(program.pid, 'SIGSTOP');
  const next = start({ home });
  await setTimeout(1500);
  process.kill(program.pid, 'SIGCONT');
  expect((await (await next).call('app:status')).ok).toBe(true);
});

test('closing the window ends the program', async () => {
  const program = await start();
  await program.page.close();
  expect(await program.ended).toBe(0);
});

test('when the program is killed its browser goes too', async () => {
  const program = await start();
  process.kill(program.pid, 'SIGKILL');
  await expect.poll(() => processesNaming(program.home)).toEqual([]);
});
