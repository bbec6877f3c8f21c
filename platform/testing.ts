import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ownSwitches } from './browser/process';
import type { PageCall, Window, WindowKind, WindowOptions } from './types';
import { keepWindows } from './windows';

/** A bridge script that gives the page the whole `wire`, unlike real bridges, and lets the test run code in the page. */
const BRIDGE = `
  globalThis.wire = wire;
  const AsyncFunction = (async () => {}).constructor;
  wire.on('run', async ({ id, code }) => {
    const result = await AsyncFunction(code)().catch((error) => 'threw ' + error);
    wire.call('ran', { id, result });
  });`;

/** A script for isolated frames. Like the real one (`pdf-reader.ts`), it gives the page one end of a message channel. */
const APART = `
  const { port1, port2 } = new MessageChannel();
  globalThis.port = port1;
  parent.postMessage('ready', '*', [port2]);`;

/** Opens real windows in a headless browser. `pages` has the content of the test's own pages, by file name. */
export async function openTestWindows(pages: Record<string, string>, switches: Record<string, string> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-windows-'));
  const pagesFolder = join(folder, 'pages');
  mkdirSync(pagesFolder);
  for (const [name, text] of Object.entries(pages)) writeFileSync(join(pagesFolder, name), text);

  const rules = {
    pagesFolder,
    allows: (address: string) => address.startsWith('file:') || address.startsWith('data:'),
    headers: (headers: Record<string, string>) => headers,
  };
  // On Wayland the projector would have a browser of its own, and its window would appear on the developer's screen.
  delete process.env.WAYLAND_DISPLAY;
  const own = ownSwitches().add('headless').add('screen-info', '{1600x1000 isInternal=true}{1920x1080}');
  for (const [name, value] of Object.entries(switches)) own.add(name, value);
  const windows = keepWindows({
    switches: own,
    rules,
    profileFolder: () => join(folder, 'profile'),
    // The print dialog stays open until the window has closed.
    printers: () => ({
      list: async () => [],
      print: (_document, _options, gone) =>
        new Promise((answer) => gone?.addEventListener('abort', () => answer({ success: false }))),
    }),
    onIdleReport: () => {},
    dialogFile: (name) => readFileSync(join('dist/bridge', name), 'utf8'),
  });

  const results = new Map<number, (result: unknown) => void>();
  let lastRun = 0;
  /** Answers calls from the pages. Each test can replace it with `answerCalls`. */
  let answer = async (_call: PageCall): Promise<unknown> => undefined;
  windows.answerCalls(async (call) => {
    if (call.channel !== 'ran') return answer(call);
    const { id, result } = call.payload as { id: number; result: unknown };
    results.get(id)?.(result);
  });

  return {
    ...windows,
    rules,
    folder,
    address: (page: string) => pathToFileURL(join(pagesFolder, page)).href,
    openWindow: (kind: WindowKind = 'main', height = 860, fills?: WindowOptions['fills']) =>
      windows.openWindow({ kind, width: 1280, height, fills, bridge: BRIDGE, scriptApart: () => APART }),
    answerCalls(answers: typeof answer) {
      answer = answers;
    },
    run(window: Window, code: string): Promise<unknown> {
      lastRun += 1;
      const id = lastRun;
      window.send('run', { id, code });
      return new Promise((resolve) => results.set(id, resolve));
    },
    async close() {
      await windows.close();
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Returns the ids of the running processes whose command line contains all the texts. */
export function processesNaming(...texts: string[]): number[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map(Number)
    .filter((id) => {
      const command = unlessGone(() => readFileSync(`/proc/${id}/cmdline`, 'utf8'));
      return texts.every((text) => command?.includes(text));
    });
}

/** Returns undefined if `look` throws, since a process or file can disappear after it has been listed. */
export function unlessGone<T>(look: () => T): T | undefined {
  try {
    return look();
  } catch {
    return undefined;
  }
}
