import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { askInOwnWindow, type DialogQuestion } from '../platform/desktop/own-dialogs';
import { openTestWindows } from '../platform/testing';

/** Our own dialogs, by keyboard alone. */

let windows: Awaited<ReturnType<typeof openTestWindows>>;
let browser: Browser;
let folder: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
  mkdirSync(join(folder, 'Backups'));
  for (const file of ['letter.pdf', 'quiz 2.csv', 'quiz 10.csv', 'quiz 10.ods'])
    writeFileSync(join(folder, file), '');

  windows = await openTestWindows({ 'index.html': '<title>Page</title>' }, { 'remote-debugging-port': '0' });
  await windows.openWindow().load(windows.address('index.html'));
  const port = readFileSync(join(windows.folder, 'profile/DevToolsActivePort'), 'utf8').split('\n')[0];
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
});
afterAll(async () => {
  await browser?.close();
  await windows?.close();
  rmSync(folder, { recursive: true });
});

const files = { kind: 'files', title: 'Choose', extensions: [] as string[] } as const;
const print = { kind: 'print', title: 'Report card' } as const;
const printers = ['Library', 'Office'].map((name) => ({ name, displayName: '' }));

test.each<[string, DialogQuestion, string[], unknown]>([
  ['a file, by the beginning of its name', { ...files, purpose: 'open' }, ['l', 'Enter'], ['letter.pdf']],
  [
    'two files of the kind that is wanted',
    { ...files, purpose: 'open', several: true, extensions: ['csv'] },
    ['q', 'Shift+ArrowDown', 'Enter'],
    ['quiz 2.csv', 'quiz 10.csv'],
  ],
  [
    'a folder made on the way',
    { ...files, purpose: 'folder' },
    ['B', 'Enter', 'see Use “Backups”', 'Tab', 'Tab', 'Tab', '2', '6', 'Enter', 'see Use “26”', 'Enter'],
    ['Backups/26'],
  ],
  [
    'an existing file, at the second word',
    { ...files, purpose: 'save', fileName: 'letter.pdf' },
    ['Enter', 'see Replace', 'Enter'],
    ['letter.pdf'],
  ],
  [
    'another name, when the first is taken',
    { ...files, purpose: 'save', fileName: 'letter.pdf' },
    ['Enter', 'see Replace', 'n', 'e', 'w', 'see Save', 'Enter'],
    ['new.pdf'],
  ],
  [
    'a printer and copies',
    { ...print, printers },
    ['O', 'Tab', '3', 'Enter'],
    { printer: 'Office', copies: 3 },
  ],
  ['nothing', { ...files, purpose: 'save', fileName: 'letter.pdf' }, ['Escape'], undefined],
  ['nothing, by the button', { ...print, printers }, ['Tab', 'Tab', 'Tab', 'Enter'], undefined],
  ['nothing, where there is no printer', { ...print, printers: [] }, ['Enter'], undefined],
])('chooses %s', async (_what, question, keys, chosen) => {
  const asked = askInOwnWindow(
    windows.openDialogWindow,
    question.kind === 'files' ? { ...question, folder } : question,
  );
  const page = (await browser.contexts()[0]?.waitForEvent('page')) as Page;
  await page.locator(':focus').waitFor();
  for (const key of keys) {
    if (key.startsWith('see ')) await page.getByRole('button', { name: key.slice(4) }).waitFor();
    // The last key closes the window before it is let go.
    else await page.keyboard.press(key).catch(() => undefined);
  }
  const answer = await asked;
  expect(answer).toEqual(Array.isArray(chosen) ? chosen.map((name) => join(folder, name)) : chosen);
});
