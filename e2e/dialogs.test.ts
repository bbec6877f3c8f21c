/*
 * Asks questions through the program's own dialogs in a real window, answers them with simulated
 * input and compares the result. One window, one page and one folder of files serve all the tests,
 * so each dialog has to be closed before the next test begins. Input whose timing matters goes
 * through the DevTools protocol, where the test can set the time of an event. Controls are found
 * by their names in the accessibility tree.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type CDPSession, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { askInOwnDialog, type DialogQuestion } from '../platform/desktop/own-dialogs';
import { openTestWindows } from '../platform/testing';
import { ownDialog } from './printer';

/** Uses the program's own dialogs by keyboard, mouse and touch. */

let windows: Awaited<ReturnType<typeof openTestWindows>>;
let browser: Browser;
let page: Page;
let tools: CDPSession;
/**
 * Shared by the tests, which choose names in it but do not write the files they choose.
 */
let folder: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
  mkdirSync(join(folder, 'Backups'));
  // The two quiz tables check that 2 comes before 10, which plain alphabetical order would
  // reverse. The .ods file has to stay out when only csv is wanted.
  for (const file of ['letter.pdf', 'quiz 2.csv', 'quiz 10.csv', 'quiz 10.ods'])
    writeFileSync(join(folder, file), '');

  // Port 0 lets the browser pick a free port. It writes the number into the first line of
  // DevToolsActivePort in its profile, where it is read below.
  windows = await openTestWindows({ 'index.html': '<title>Page</title>' }, { 'remote-debugging-port': '0' });
  await windows.openWindow().load(windows.address('index.html'));
  const port = readFileSync(join(windows.folder, 'profile/DevToolsActivePort'), 'utf8').split('\n')[0];
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  page = browser.contexts()[0]?.pages()[0] as Page;
  tools = await page.context().newCDPSession(page);
});
afterAll(async () => {
  // The question marks matter when beforeAll failed halfway: the browser or the windows may not
  // exist then.
  await browser?.close();
  await windows?.close();
  rmSync(folder, { recursive: true });
});

/**
 * The folder is missing here because this object and the table below are built when the file
 * loads, before beforeAll has made the folder. The test adds it when it asks.
 */
const files = { kind: 'files', title: 'Choose', extensions: [] as string[] } as const;
const print = { kind: 'print', title: 'Report card' } as const;
const printers = ['Library', 'Office'].map((name) => ({ name, displayName: '' }));

// Each row holds a description, the question, the steps and the expected answer. A step is a key,
// or an act with a name: "see" waits for a button, "click", "double" and "tap" press a control,
// "held" repeats a key, and "hasty" dates a press too early. So "Enter", "see Replace", "hasty
// Enter" checks that the second half of a double press does not confirm the replacement. A list as
// the answer holds names inside the folder; undefined means that nothing was chosen.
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
    'another name, when Enter was pressed twice, or held, on one that is taken',
    { ...files, purpose: 'save', fileName: 'letter.pdf' },
    ['Enter', 'see Replace', 'hasty Enter', 'held Enter', 'n', 'e', 'w', 'see Save', 'Enter'],
    ['new.pdf'],
  ],
  [
    'another name, when the space bar was pressed twice on the button',
    { ...files, purpose: 'save', fileName: 'letter.pdf' },
    ['Tab', 'Space', 'see Replace', 'hasty Space', 'Shift+Tab', 'n', 'e', 'w', 'see Save', 'Enter'],
    ['new'],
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
    'a folder that was double-clicked',
    { ...files, purpose: 'save', fileName: 'card.pdf' },
    ['double Backups', 'see Save', 'click Save'],
    ['Backups/card.pdf'],
  ],
  [
    'a folder that was tapped twice',
    { ...files, purpose: 'save', fileName: 'card.pdf' },
    ['tap Backups', 'tap Backups', 'see Save', 'click Save'],
    ['Backups/card.pdf'],
  ],
  [
    'a folder that was clicked, as the button says',
    { ...files, purpose: 'save', fileName: 'card.pdf' },
    ['click Backups', 'see Open “Backups”', 'click Open “Backups”', 'see Save', 'click Save'],
    ['Backups/card.pdf'],
  ],
  [
    'another file, when a double click on Save finds one',
    { ...files, purpose: 'save', fileName: 'letter.pdf' },
    ['double Save', 'see Replace', 'click File name', 'Home', '2', 'Enter'],
    ['2letter.pdf'],
  ],
  [
    'nothing by the second press of the double click that opened it',
    { ...files, purpose: 'save', fileName: 'card.pdf' },
    ['hasty Backups', 'hasty Cancel', 'Enter'],
    ['card.pdf'],
  ],
  [
    'a printer and copies',
    { ...print, printers },
    ['O', 'Tab', '3', 'Enter'],
    { printer: 'Office', copies: 3 },
  ],
  [
    'whole copies only',
    { ...print, printers },
    ['click Copies', 'End', ',', '5', 'click Print', 'Backspace', 'Backspace', 'click Print'],
    { printer: 'Library', copies: 1 },
  ],
  ['what was asked for', { kind: 'consent', title: 'Save?', message: '', confirm: 'Save' }, ['Enter'], true],
  ['nothing', { ...files, purpose: 'save', fileName: 'letter.pdf' }, ['Escape'], undefined],
  ['nothing, by the button', { ...print, printers }, ['Tab', 'Tab', 'Tab', 'Enter'], undefined],
  ['nothing, where there is no printer', { ...print, printers: [] }, ['Enter'], undefined],
])('chooses %s', async (_what, question, keys, chosen) => {
  // Not awaited yet, because the answer comes only after the steps below have closed the dialog.
  const asked = askInOwnDialog(
    windows.showDialog,
    question.kind === 'files' ? { ...question, folder } : question,
  );
  await ownDialog(page);
  for (const key of keys) {
    // Splits at the first space and keeps the rest whole: "see Use “26”" gives "see" and "Use
    // “26”", while "Tab" gives an act without a name.
    const [act = '', name = ''] = key.split(/ (.*)/);
    // Enter and Space go to pressKey even without an act, so that they too are dated well after
    // the question appeared. The other keys need no date of their own.
    if (act === 'see') await expect.poll(buttons).toContain(name);
    else if (/(Enter|Space)$/.test(key)) await pressKey(act, name || act);
    else if (name) await pressAt(act, name);
    else await page.keyboard.press(key);
  }
  const answer = await asked;
  expect(answer).toEqual(Array.isArray(chosen) ? chosen.map((name) => join(folder, name)) : chosen);
});

// An abandoned question gives the same answer as a cancelled one, and the dialog has to leave the
// page as well.
test('goes when nobody waits for the answer any more', async () => {
  const patience = new AbortController();
  const asked = askInOwnDialog(windows.showDialog, { ...print, printers }, patience.signal);
  await ownDialog(page);
  patience.abort();
  expect(await asked).toBeUndefined();
  expect(await buttons()).toEqual([]);
});

test('leaves the page no half of the double click that closed it', async () => {
  // Marks the page when a press lands outside the dialog. The handler and its text stay on the
  // shared page, so this test belongs at the end.
  await page.evaluate(() => {
    document.onmousedown = ({ target }) => {
      if (!(target as Element).matches('.own-dialog')) document.body.append('pressed');
    };
  });
  const asked = askInOwnDialog(windows.showDialog, { ...print, printers });
  await ownDialog(page);
  await pressAt('double', 'Cancel');
  expect(await asked).toBeUndefined();
  expect(await page.textContent('body')).toBe('');
  // Proves that the handler works. Without this press, the empty text above could also mean that
  // it never listened.
  await page.mouse.click(600, 400);
  expect(await page.textContent('body')).toBe('pressed');
});

const everything = async () => (await tools.send('Accessibility.getFullAXTree')).nodes;

/**
 * Returns the names of the buttons at this moment. An empty list shows that no dialog is left,
 * since the test page has no buttons of its own.
 */
async function buttons(): Promise<unknown[]> {
  const nodes = await everything();
  return nodes.filter(({ role }) => role?.value === 'button').map(({ name }) => name?.value);
}

/** Dates a "hasty" press before the dialog opened or showed its question, and every other press well after that. */
const timeOf = (act: string) => Date.now() / 1000 + (act === 'hasty' ? -10 : 10);

/** All taps get the same time. So two taps are always quick enough for a double tap, however busy this computer is. */
const TAPPED_AT = Date.now() / 1000;

/**
 * Sends raw events, because page.keyboard can set neither the time nor the repeat flag. If it is
 * now second 1000, a hasty press is dated 990 and another one 1010. A held key is a single keyDown
 * marked as a repeat.
 */
async function pressKey(act: string, code: string): Promise<void> {
  const [key, text, windowsVirtualKeyCode] = code === 'Enter' ? [code, '\r', 13] : [' ', ' ', 32];
  const pressed = { key, code, windowsVirtualKeyCode, timestamp: timeOf(act) };
  await tools.send('Input.dispatchKeyEvent', {
    type: 'keyDown',
    ...pressed,
    text,
    autoRepeat: act === 'held',
  });
  await tools.send('Input.dispatchKeyEvent', { type: 'keyUp', ...pressed });
}

/**
 * Presses the middle of the control with this name. Plain text is left out, because a control's
 * label can carry the same name and would give the wrong box.
 */
async function pressAt(act: string, wanted: string): Promise<void> {
  const node = (await everything()).find(
    ({ name, role }) => name?.value === wanted && role?.value !== 'StaticText',
  );
  const { model } = await tools.send('DOM.getBoxModel', { backendNodeId: node?.backendDOMNodeId });
  // The box is a list of four corners, clockwise from the top left. From 10, 20, 110, 20, 110, 60,
  // 10, 60 this takes the first and the third corner, and the middle is 60, 40.
  const [left = 0, top = 0, , , right = 0, bottom = 0] = model.content;
  const place = { x: (left + right) / 2, y: (top + bottom) / 2, button: 'left' } as const;
  // One tap is one touch that starts and ends. A double tap is made by two steps in the table.
  if (act === 'tap') {
    const timestamp = TAPPED_AT;
    await tools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [place], timestamp });
    await tools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp });
    return;
  }
  // A click is one press and release. Any other act, "hasty" included, is a double click: the
  // second pair has clickCount 2, and all four events carry the same time.
  const timestamp = timeOf(act);
  for (const clickCount of act === 'click' ? [1] : [1, 2])
    for (const type of ['mousePressed', 'mouseReleased'] as const)
      await tools.send('Input.dispatchMouseEvent', { type, ...place, clickCount, timestamp });
}
