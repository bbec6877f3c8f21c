import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PrintTemplateReply } from '../shared/print/replies';
import type { AppStatusReply } from '../shared/shell/replies';
import { type Program, startProgram } from './harness';
import { installPrinter } from './printer';

/** The first paper a teacher makes: her recovery card. */

let printer: ReturnType<typeof installPrinter>;
let program: Program;

beforeAll(async () => {
  printer = installPrinter();
  program = await startProgram({ env: { PATH: printer.path } });
  await program.call('firstrun:create', {
    passphrase: 'copper lantern meadow violin',
    teacherName: 'Kim Lee',
  });
});
afterAll(async () => {
  await program?.quit();
  printer.remove();
});

async function send(destination: 'print' | 'save'): Promise<PrintTemplateReply> {
  const reply = await program.call('print:template', { templateId: 'recovery-card', destination });
  if (!reply.ok) throw new Error(reply.error);
  return reply.data as PrintTemplateReply;
}

async function firstRun() {
  const reply = await program.call('app:status');
  return reply.ok ? (reply.data as AppStatusReply).firstRun : null;
}

const textOf = (pdf: string | Buffer) =>
  typeof pdf === 'string'
    ? execFileSync('pdftotext', [pdf, '-'], { encoding: 'utf8' })
    : execFileSync('pdftotext', ['-', '-'], { input: pdf, encoding: 'utf8' });

test('it is saved where she chooses, and then counts as saved', async () => {
  const path = join(program.home, 'card.pdf');
  program.choose(path);
  const { delivery } = await send('save');
  expect(delivery?.savedTo).toBe(path);
  expect(textOf(path)).toMatch(/Kim Lee · Saved .*This file is not a recovery card yet/s);
  expect(await firstRun()).toMatchObject({ saved: true, printed: false });
});

test('it goes to the printer she picks in the dialog', async () => {
  const opened = program.page.context().waitForEvent('page');
  const sent = send('print');
  const dialog = await opened;
  await dialog.getByLabel('Printer').selectOption('By the door');
  await dialog.getByRole('button', { name: 'Print' }).click();
  expect((await sent).delivery).toMatchObject({ printed: true, cancelled: false });
  expect(printer.order()).toEqual(['-d', 'Office', '-n', '1', '-t', 'Recovery card', '-']);
  expect(textOf(printer.paper())).toContain('Write your recovery passphrase here');
  expect(await firstRun()).toMatchObject({ printed: true });
});
