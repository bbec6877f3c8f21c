import { execFile } from 'node:child_process';
import { copyFileSync, cpSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import type { KeyConfig } from '../keys';
import { keysEqual, type SlotBObject, unwrapMasterKey } from '../keys/slot-b';
import type { AppPaths } from '../paths';
import { highestKnownSchema } from '../shell/live-database';
import { unlock } from '../shell/unlock';
import { state } from '../state';
import { listArchives, verifyArchiveFile } from './archive';
import { archiveFilename } from './manifest';
import { inspectArchive } from './restore';
import { runBackup } from './run';
import { children, letters, PROJECT_FOLDER, setUp, turnOff, turnOn } from './testing/computer';

/** The program is killed at every step of what it does to the teacher's data, and started again. */

const HERS = 'copper window garden blanket';
const OTHERS = 'another four words entirely';
const AT_ONCE = 8;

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
  const [hers] = listArchives(join(folder, 'hers/backups'));
  for (let days = 1; days < 12; days += 1) {
    const earlier = new Date(Date.now() - days * 24 * 60 * 60 * 1000);
    const name = archiveFilename(earlier, hers?.schemaVersion ?? 0, 'aaaa');
    copyFileSync(hers?.path ?? '', join(folder, 'hers/backups', name));
  }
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

/** The key behind a recovery passphrase. Slow on purpose, so each wrapped key is opened once. */
const opened = new Map<string, Promise<Uint8Array>>();
function openByCard(slotB: SlotBObject): Promise<Uint8Array> {
  const known = opened.get(slotB.salt) ?? tryCards(slotB);
  opened.set(slotB.salt, known);
  return known;
}
const tryCards = (slotB: SlotBObject) =>
  Promise.any([HERS, `${HERS} anew`, OTHERS].map((passphrase) => unwrapMasterKey(slotB, passphrase)));

describe.each([
  { operation: 'backup', passphrase: HERS },
  { operation: 'passphrase change', passphrase: HERS },
  { operation: 'restore', passphrase: OTHERS },
])('a computer that stops in the middle of a $operation', ({ operation, passphrase }) => {
  const copyOfHers = (name: string) => {
    const computer = join(folder, `${operation} ${name}`);
    cpSync(join(folder, 'hers'), computer, { recursive: true });
    return computer;
  };

  it('opens its data when it is started again, and has only whole backups', {
    timeout: 120_000,
  }, async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const steps = Number(await run(copyOfHers('to the end'), operation, passphrase, 0));
    expect(steps).toBeGreaterThan(1);

    const outcomes = new Set<string>();
    const stops = Array.from({ length: steps }, (_, index) => index + 1);
    for (let first = 0; first < steps; first += AT_ONCE) {
      const batch = stops.slice(first, first + AT_ONCE).map((stop) => ({
        stop,
        computer: copyOfHers(`at ${stop}`),
      }));
      const ends = batch.map(({ computer, stop }) => run(computer, operation, passphrase, stop));
      expect(await Promise.all(ends)).toEqual(batch.map(() => 'killed'));
      for (const { computer, stop } of batch) {
        outcomes.add(await startAgain(computer).catch((error) => `step ${stop}: ${error}`));
        rmSync(computer, { recursive: true, force: true });
      }
    }
    expect([...outcomes]).toEqual(operation === 'restore' ? ['Ana', 'Ben'] : ['Ana']);
  });
});

/** Answers whose data is there, having proven that it is all there and can be saved from a dead computer. */
async function startAgain(computer: string): Promise<string> {
  const paths = turnOn(computer);
  unlock();
  const [child] = children();
  expect(children()).toHaveLength(1);
  expect(letters()).toEqual([`letter about ${child}`]);
  const { slotB } = state.config as KeyConfig;
  expect(keysEqual(await openByCard(slotB), state.masterKey as Uint8Array)).toBe(true);

  const archives = listArchives(join(computer, 'backups'));
  expect(archives.length).toBeGreaterThanOrEqual(7);
  for (const archive of archives) verifyArchiveFile(archive.path);
  const archivePath = archives[0]?.path ?? '';
  const key = await openByCard(verifyArchiveFile(archivePath).manifest.slotB);
  const { preview } = await inspectArchive({ archivePath, key, appSchemaVersion: highestKnownSchema() });
  expect(preview).toMatchObject({ students: 1, blobCount: 1 });

  if (child === 'Ben') expect(inSafetyCopy(paths)).toBe('Ana');
  return child ?? 'nobody';
}

/** What was on the computer before the restore still opens, with the key file that lies beside it. */
function inSafetyCopy({ dataDir }: AppPaths): string | undefined {
  const [copy = ''] = readdirSync(join(dataDir, 'safety-copies')).reverse();
  turnOff();
  const saved = join(dataDir, 'safety-copies', copy);
  renameSync(saved, join(saved, '../data'));
  turnOn(join(dataDir, 'safety-copies'));
  unlock();
  return letters()[0]?.split(' ').at(-1);
}
