import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type CDPSession, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { askInOwnDialog, type DialogQuestion } from '../platform/desktop/own-dialogs';
import { openTestWindows } from '../platform/testing';
import { ownDialog } from './printer';

/** Our own dialogs, by keyboard alone. */

let windows: Awaited<ReturnType<typeof openTestWindows>>;
let browser: Browser;
let page: Page;
let tools: CDPSession;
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
  page = browser.contexts()[0]?.pages()[0] as Page;
  tools = await page.context().newCDPSession(page);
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
    'a folder that was typed, without Enter',
    { ...files, purpose: 'save', fileName: 'card.pdf' },
    ['Shift+Tab', 'Shift+Tab', 'End', '/', 'B', 'a', 'c', 'k', 'u', 'p', 's', 'Tab', 'Tab', 'Enter'],
    ['Backups/card.pdf'],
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
  const asked = askInOwnDialog(
    windows.showDialog,
    question.kind === 'files' ? { ...question, folder } : question,
  );
  await ownDialog(page);
  for (const key of keys) {
    if (key.startsWith('see ')) await expect.poll(buttons).toContain(key.slice(4));
    else await page.keyboard.press(key);
  }
  const answer = await asked;
  expect(answer).toEqual(Array.isArray(chosen) ? chosen.map((name) => join(folder, name)) : chosen);
});

async function buttons(): Promise<unknown[]> {
  const { nodes } = await tools.send('Accessibility.getFullAXTree');
  return nodes.filter(({ role }) => role?.value === 'button').map(({ name }) => name?.value);
}
