import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ownSwitches } from './browser/process';
import type { PageCall, Window, WindowKind } from './types';
import { keepWindows } from './windows';

/** Hands the whole wire to the page, which real bridges never do. */
const BRIDGE = 'globalThis.wire = wire;';

/** Real windows in a browser that nobody sees, on pages of the test's own. */
export async function openTestWindows(pages: Record<string, string>) {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-windows-'));
  const pagesFolder = join(folder, 'pages');
  mkdirSync(pagesFolder);
  for (const [name, text] of Object.entries(pages)) writeFileSync(join(pagesFolder, name), text);

  const rules = {
    pagesFolder,
    allows: (address: string) => address.startsWith('file:') || address.startsWith('data:'),
    headers: (headers: Record<string, string>) => headers,
  };
  const windows = keepWindows({
    switches: ownSwitches().add('headless').add('screen-info', '{1600x1000 isInternal=true}{1920x1080}'),
    rules,
    profileFolder: () => join(folder, 'profile'),
    printers: () => ({ list: async () => [], print: async () => ({ success: true }) }),
    onIdleReport: () => {},
    dialogScript: () => '',
  });

  return {
    windows,
    rules,
    folder,
    address: (page: string) => pathToFileURL(join(pagesFolder, page)).href,
    open: (kind: WindowKind = 'main') =>
      windows.openWindow({ kind, width: 1280, height: 860, bridge: BRIDGE }),
    /** Runs an expression in a page by way of a call it makes: the page evaluates what it is sent. */
    async close() {
      await windows.close();
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
