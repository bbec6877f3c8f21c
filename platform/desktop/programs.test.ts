/*
 * Puts shell scripts in a temporary folder at the head of PATH, so that the code under test starts
 * them in place of the real programs. Each script appends its arguments to a record beside it,
 * then runs the body that the test gave it. A test installs its scripts, calls the public
 * functions, and compares the answer and sometimes the record. The folder and the environment are
 * shared, and a script stays until the next install replaces it.
 */
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { PrintOptions } from '../types';
import { createDialogs } from './dialogs';
import { createPrinters, type PrintChoice } from './printers';
import { viewer } from './viewer';

/** Tests the calls of the desktop's own programs. Scripts stand in for the programs, and answer as the real ones do. */

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'programs-'));
  // The old PATH stays behind the folder, because the scripts need `cat` and `sleep`, and the
  // dialogs start through `setpriv` and `env`.
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  // Makes `dialogProgram` try zenity first, whatever desktop the tests run on.
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'GNOME');
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/**
 * Also empties the record, so `asked` returns what came after the latest install.
 */
function install(program: string, script: string): void {
  writeFileSync(
    join(folder, program),
    `#!/bin/sh\nprintf '%s\\n' "$@" >> ${folder}/${program}.asked\n${script}\n`,
  );
  chmodSync(join(folder, program), 0o755);
  writeFileSync(join(folder, `${program}.asked`), '');
}
/**
 * Gives one entry per line, so an argument that contains a line break would come back as several.
 * Without a call the result is `['']`, not an empty list.
 */
const asked = (program: string) =>
  readFileSync(join(folder, `${program}.asked`), 'utf8')
    .trim()
    .split('\n');

/**
 * Office is the default but comes second, so the expected order depends on the sort. The word
 * after the name is the state: “disabled” adds “(paused)”, while Office yields “is” and keeps its
 * description.
 */
const PRINTERS = `printf '%s\\n' 'printer Library disabled since Sat 26 Dec -' '	Paused' '	Description: Library' \\
  'printer Office is idle.  enabled since Sat 26 Dec' '	Description: By the door' 'system default destination: Office'`;
/**
 * Refuses if any argument contains “Library”, and leaves its input unread. Otherwise `cat` takes
 * in the whole document before the script ends.
 */
const REFUSES = `case "$*" in *Library*) echo 'lp: Destination "Library" is not accepting jobs.' >&2; exit 1;; esac; cat >/dev/null`;

test('lists the printers under the names people gave them, the usual one first', async () => {
  install('lpstat', PRINTERS);
  expect(await createPrinters(async () => undefined).list()).toEqual([
    { name: 'Office', displayName: 'By the door' },
    { name: 'Library', displayName: 'Library (paused)' },
  ]);
});

// The last column is the expected failure, and undefined there means success. The name “-o” would
// look like an option to `lp`, but the check against the listed names returns first.
test.each<[string, Partial<PrintOptions>, PrintChoice | undefined, string | undefined]>([
  ['a printer that takes it', { silent: true, deviceName: 'Office' }, undefined, undefined],
  [
    'one that refuses',
    { silent: true, deviceName: 'Library' },
    undefined,
    'Destination "Library" is not accepting jobs.',
  ],
  [
    'one that is not there',
    { silent: true, deviceName: '-o' },
    undefined,
    'No printer named “-o” is set up here.',
  ],
  ['the one she chose', { silent: false }, { printer: 'Office', copies: 2 }, undefined],
  ['none, when she closed the dialog', { silent: false }, undefined, 'Print job canceled'],
])('hands a document to %s', async (_which, options, choice, failureReason) => {
  install('lpstat', PRINTERS);
  install('lp', REFUSES);
  // `hand` strips the leading hyphens, so the record below shows “Report card”.
  const document = { pdf: new Uint8Array(100_000), title: '--Report card' };
  const printOptions = { silent: true, printBackground: true, ...options };
  const answer = await createPrinters(async () => choice).print(document, printOptions);
  expect(answer).toEqual(failureReason ? { success: false, failureReason } : { success: true });
  if (choice)
    expect(asked('lp')).toEqual(['-d', 'Office', '-n', '2', '-o', 'media=Letter', '-t', 'Report card', '-']);
});

test('takes a document back from a printer that nobody waits for any more', async () => {
  // With `exec`, the sleep takes the place of the shell, so a signal to the process ends the sleep
  // itself.
  install('lp', 'exec sleep 60');
  const patience = AbortSignal.timeout(100);
  const document = { pdf: new Uint8Array(1), title: 'Report card' };
  const printers = createPrinters(async () => undefined);
  const answer = await printers.print(document, { silent: true, printBackground: true }, patience);
  expect(answer.success).toBe(false);
});

test.each([
  ['exit 0', ''],
  ['exit 3', 'No program on this computer opens this kind of file.'],
])('opens a file in its program: %s', async (script, answer) => {
  install('xdg-open', script);
  expect(await viewer.openPath('/data/session-temp/plan.pdf')).toBe(answer);
  expect(asked('xdg-open')).toEqual(['/data/session-temp/plan.pdf']);
});

/**
 * A rejected window leaves the desktop's dialog to decide alone. If the code fell back to our own
 * dialog, the rejection would fail the test.
 */
const noWindow = () => Promise.reject(new Error('no window of ours'));
const dialogs = createDialogs(noWindow, noWindow);

test('asks with the desktop’s own dialog where there is one', async () => {
  install('zenity', `printf '%s\\n' '/home/ada/a b.csv' '/home/ada/c.csv'`);
  expect(await dialogs.openFiles({ title: 'Choose', several: true })).toEqual([
    '/home/ada/a b.csv',
    '/home/ada/c.csv',
  ]);
  install('zenity', 'exit 1');
  expect(await dialogs.chooseFolder({ title: 'Choose' })).toBeUndefined();
});

// The last column is shell text that expands inside the script. Zenity gets no other settings
// folder, so its script writes to the data folder alone.
test.each([
  ['zenity', 'GNOME', '"$XDG_DATA_HOME"'],
  ['kdialog', 'KDE', '"$XDG_DATA_HOME" "$XDG_CONFIG_HOME"'],
])('leaves no list of the files that were chosen with %s', async (program, desktop, listsIn) => {
  const home = join(folder, `home-${program}`);
  mkdirSync(home);
  for (const name of ['XDG_RUNTIME_DIR', 'XDG_DATA_HOME', 'XDG_CONFIG_HOME'])
    vi.stubEnv(name, join(home, name));
  vi.stubEnv('XDG_CURRENT_DESKTOP', desktop);
  // Runs even if an expectation fails. Otherwise later tests would still prefer the kdialog
  // script, which stays installed.
  onTestFinished(() => void vi.stubEnv('XDG_CURRENT_DESKTOP', 'GNOME'));
  const remember = `for place in ${listsIn}; do mkdir -p "$place" && echo Emma > "$place/recent"; done`;
  install(program, `${remember}\necho /home/ada/Emma.pdf`);
  expect(await dialogs.openFiles({ title: 'Choose' })).toEqual(['/home/ada/Emma.pdf']);
  // The script's `mkdir -p` made this folder on the way to the dialog's data folder. Any list left
  // in it, or in the other two places, would add entries here.
  expect(readdirSync(home, { recursive: true })).toEqual(['XDG_RUNTIME_DIR']);
});

test('gives a dialog back that was lost behind the window, and ends one that is not wanted any more', async () => {
  install('zenity', 'exec sleep 60');
  // “again” ends the first zenity and starts a second. Undefined then gives that one up, which
  // counts as a cancel, so the answer is an empty list.
  const wishes = ['again', undefined];
  const { openFiles } = createDialogs(noWindow, async () => wishes.shift());
  expect(await openFiles({ title: 'Choose' })).toEqual([]);
  expect(wishes).toEqual([]);
});

test('gives a saved file its extension, and asks again before that replaces another one', async () => {
  const taken = join(folder, 'Grades 2.5.pdf');
  writeFileSync(taken, '');
  // The first question suggests “grades” and gets “Grades 2.5”. With “.pdf” added that name is
  // taken, so the second question suggests “Grades 2.5.pdf”, which matches the first pattern.
  // “new.PDF” then passes unchanged, because the extension is compared in lower case.
  install(
    'zenity',
    `case "$*" in *2.5.pdf*) echo '${folder}/new.PDF';; *) echo '${folder}/Grades 2.5';; esac`,
  );
  const filters = [{ name: 'PDF', extensions: ['pdf'] }];
  const path = await dialogs.chooseSavePath({ title: 'Save', folder, fileName: 'grades', filters });
  expect(path).toBe(join(folder, 'new.PDF'));
});
