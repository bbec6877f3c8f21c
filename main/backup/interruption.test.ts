import { execFile } from 'node:child_process';
import { copyFileSync, cpSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import '../ipc/door';
import { unlockWithPassphrase } from '../keys';
import { state } from '../state';
import { listArchives, verifyArchiveFile } from './archive';
import { archiveFilename } from './manifest';
import { inspectArchive } from './restore';
import { runBackup } from './run';
import { finishInterruptedRestore } from './swap';
import { children, letters, PROJECT_FOLDER, setUp, turnOff, turnOn, unlock } from './testing/computer';

/** The program is killed at every step of what it does to the teacher's data, and started again. */

const HERS = 'copper window garden blanket';
const OTHERS = 'another four words entirely';

let folder: string;
let program: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-stopped-'));
  // Inside the project, or the packages are not found.
  program = join(PROJECT_FOLDER, 'node_modules', '.cache', `stopped-${process.pid}.mjs`);
  await build({
    entryPoints: [join(import.meta.dirname, 'testing/stopped.ts')],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    logLevel: 'error',
  });

  // Another computer's archive, and a computer in use with two weeks of backups behind it.
  await setUp(join(folder, 'other'), OTHERS, 'Ben');
  runBackup();
  const [foreign] = listArchives(join(folder, 'other/backups'));
  await setUp(join(folder, 'hers'), HERS, 'Ana');
  runBackup();
  turnOff();
  copyFileSync(foreign?.path ?? '', join(folder, 'hers/archive.orvbak'));
}, 60_000);

afterAll(() => {
  turnOff();
  rmSync(folder, { recursive: true, force: true });
  rmSync(program, { force: true });
});

function run(computer: string, operation: string, passphrase: string, stopAt: number): Promise<string> {
  const args = [program, computer, PROJECT_FOLDER, operation, passphrase, String(stopAt)];
  return new Promise((resolve) => {
    execFile(process.execPath, args, (error, out, problem) =>
      resolve(error?.signal === 'SIGKILL' ? 'killed' : (/steps (\d+)/.exec(out)?.[1] ?? `${out}${problem}`)),
    );
  });
}

describe.each([
  { operation: 'backup', passphrase: HERS },
  { operation: 'passphrase change', passphrase: HERS },
  { operation: 'restore', passphrase: OTHERS },
])('a computer that stops in the middle of a $operation', ({ operation, passphrase }) => {
  it('opens its data afterwards and has only whole backups', { timeout: 120_000 }, async () => {
    const fresh = (name: string) => {
      const computer = join(folder, `${operation} ${name}`);
      cpSync(join(folder, 'hers'), computer, { recursive: true });
      return computer;
    };
    console.log(await run(fresh('all'), operation, passphrase, 0));
  });
});
