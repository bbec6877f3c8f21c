import { execFileSync } from 'node:child_process';
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Page } from 'playwright-core';
import type { Program } from './harness';

/** Installs a printer named Office, by the door, that keeps what it gets. A program finds it if its PATH is `path`. */
export function installPrinter() {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-printer-'));
  const install = (program: string, script: string) => {
    writeFileSync(join(folder, program), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, program), 0o755);
  };
  install('lpstat', 'printf "printer Office is idle.\\n\\tDescription: By the door\\n"');
  install('lp', `printf "%s\\n" "$@" > ${folder}/order; cat > ${folder}/paper.pdf`);
  return {
    path: folder + delimiter + process.env.PATH,
    /** Returns the options of the last print job. */
    order: () => readFileSync(join(folder, 'order'), 'utf8').split('\n').slice(0, -1),
    paper: () => readFileSync(join(folder, 'paper.pdf')),
    remove: () => rmSync(folder, { recursive: true }),
  };
}

/** Starts to print, and chooses this printer in the dialog that opens. */
export async function printByTheDoor<Sent>({ page }: Program, begin: () => Promise<Sent>): Promise<Sent> {
  const sent = begin();
  await ownDialog(page);
  // B selects the printer “By the door”. Tab moves to the number of copies, where Enter prints.
  for (const key of ['B', 'Tab', 'Enter']) await page.keyboard.press(key);
  return sent;
}

/** Waits until one of the program's own dialogs has the focus. Scripts of the page cannot look inside the dialog. */
export async function ownDialog(page: Page): Promise<void> {
  const isThere = () => document.activeElement?.className === 'own-dialog';
  // The first paper starts a browser, which can take long. So only the time limit of the whole test applies.
  await page.waitForFunction(isThere, undefined, { timeout: 0 });
}

export const textOf = (pdf: Uint8Array): string =>
  execFileSync('pdftotext', ['-', '-'], { input: pdf, encoding: 'utf8' });
