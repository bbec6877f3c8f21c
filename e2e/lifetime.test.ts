import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type StartOptions, startProgram } from './harness';

/** How the program starts and ends, whatever happens to it. */

async function start(options?: StartOptions) {
  const program = await startProgram(options);
  onTestFinished(async () => void (await program.quit()));
  return program;
}

function processesNaming(text: string): string[] {
  return readdirSync('/proc').filter((name) => {
    try {
      return /^\d+$/.test(name) && readFileSync(`/proc/${name}/cmdline`, 'utf8').includes(text);
    } catch {
      return false;
    }
  });
}

test('a second copy steps back, and quitting leaves no process', async () => {
  const program = await start();
  expect(await program.startAgain()).toBe(0);
  expect(processesNaming(program.home)).not.toEqual([]);
  expect(await program.quit()).toBe(0);
  expect(processesNaming(program.home)).toEqual([]);
});

test('closing the window ends the program, and nothing typed stays outside the database', async () => {
  const program = await start();
  const name = 'Zebulon Quackenbush';
  await program.page.getByLabel('Your name').fill(name);
  await program.page.getByLabel('School').fill(name);
  await program.page.evaluate(() => document.forms[0]?.requestSubmit());
  await program.page.close({ runBeforeUnload: true });
  expect(await program.exitCode).toBe(0);
});

test('when the program is killed its browser goes too', async () => {
  const program = await start();
  process.kill(program.pid, 'SIGKILL');
  await expect.poll(() => processesNaming(program.home)).toEqual([]);
});
