// Creates what all files of a test run share: the built program and one browser. Each is made when a file first asks.
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { buildProgram } from '../build.mjs';
import { isBuilt } from '../machine.mjs';

const root = fileURLToPath(new URL('../..', import.meta.url));

export default function share(project) {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-tests-'));
  const door = join(folder, 'door');
  let building = Promise.resolve();
  let browser;
  const made = {
    program() {
      building = building.then(() => (isBuilt(root) ? undefined : buildProgram()));
      return building;
    },
    async browser() {
      browser ??= chromium.launchServer({ executablePath: findBrowser() });
      return (await browser).wsEndpoint();
    },
  };
  const server = createServer((asking) => {
    asking.on('error', () => undefined);
    asking.once('data', async (what) => {
      const answer = await made[what]().then(
        (value) => ({ value }),
        (error) => ({ error: String(error) }),
      );
      asking.end(JSON.stringify(answer));
    });
  }).listen(door);
  project.provide('door', door);

  return async () => {
    server.close();
    await (await browser)?.close();
    rmSync(folder, { recursive: true, force: true });
  };
}

function findBrowser() {
  const places = ['/usr/lib/chromium/chromium', '/usr/bin/chromium', '/usr/bin/google-chrome'];
  return places.find(existsSync) ?? 'chromium';
}
