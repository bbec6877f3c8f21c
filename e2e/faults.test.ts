/*
 * Harms the program's surroundings on purpose: it is killed, its files are taken away, its disk is
 * full or read-only, or a second copy runs. Most tests then put things right and start again in
 * the same home, to show that the data survived. A home that has finished its first run is made
 * once in beforeAll, and the tests work from it without changing it. What the program reports is
 * read through its status and its settings.
 */
import { spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { cp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import type { AppStatusReply, SettingsReply } from '#shared/shell/replies';
import { type Program, type StartOptions, startProgram } from './harness';
import { ask } from './teacher';

/** Simulates what can go wrong with a computer, and checks what is left of the data. */

const passphrase = 'copper lantern meadow violin';
/**
 * The home that has finished its first run. Tests have to copy it or start from it, because a
 * change here would reach the tests that follow.
 */
let established: string;

/** Starts a program that ends with the test, even if the test fails. */
async function start(options: StartOptions): Promise<Program> {
  // Tests that restart the program quit it themselves, so quit is called a second time at the end
  // and has to bear that.
  const program = await startProgram(options);
  onTestFinished(async () => void (await program.quit()));
  return program;
}

/**
 * Call this before start: what is registered last runs first when a test ends, so the program
 * quits before its folder is deleted.
 */
function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'faults-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

const status = (program: Program) => ask<AppStatusReply>(program, 'app:status');
const settings = async (program: Program) => (await ask<SettingsReply>(program, 'settings:read')).settings;

beforeAll(async () => {
  established = mkdtempSync(join(tmpdir(), 'established-'));
  const program = await startProgram({ home: established });
  await ask(program, 'firstrun:create', { passphrase, teacherName: 'Kim Lee' });
  await ask(program, 'firstrun:acknowledge-card', { acknowledged: true, withoutPrinting: true });
  // A clean end matters here, because the folder is copied afterwards and has to be complete.
  expect(await program.quit()).toBe(0);
});
afterAll(() => rmSync(established, { recursive: true, force: true }));

test('killed in the middle of writing: everything that was answered is there, and nothing is half there', async () => {
  const home = temporaryFolder();
  const program = await start({ home, from: established });
  // Long values make 300 writes of 60,000 characters, about 18 MB, so the kill has plenty of work
  // to interrupt.
  const value = 'x'.repeat(60_000);
  const answered: string[] = [];
  // All the writes are sent at once. The kill follows the twentieth answer, while others are still
  // waiting, and SIGKILL leaves the program no chance to tidy up.
  const writes = Array.from({ length: 300 }, async (_, number) => {
    const key = `test.k${number}`;
    if ((await program.call('settings:write', { key, value })).ok) answered.push(key);
    if (answered.length === 20) process.kill(program.pid, 'SIGKILL');
  });
  // The calls that were under way fail when the program dies, which is expected here.
  await Promise.allSettled(writes);
  // If all 300 had been answered, the kill would have come too late and the test would prove
  // nothing.
  expect(answered.length).toBeLessThan(300);
  await program.quit();

  const after = await start({ home });
  expect((await status(after)).status).toBe('ready');
  const kept = await settings(after);
  // An answered write has to be there in full. The next check covers the unanswered ones too: each
  // may be missing or complete, but not cut short.
  expect(answered.filter((key) => kept[key] !== value)).toEqual([]);
  expect(Object.entries(kept).filter(([key, text]) => key.startsWith('test.') && text !== value)).toEqual([]);
  expect(kept['teacher.name']).toBe('Kim Lee');
});

test.each(['config.json', 'pellwick.sqlite3'])(
  'killed during first run, when %s has just been made: it goes on where it was',
  async (file) => {
    const home = temporaryFolder();
    const program = await start({ home });
    const creating = program.call('firstrun:create', { passphrase }).catch(() => undefined);
    // Looks every millisecond, so that the kill comes as soon as possible after the file appears.
    await expect.poll(() => existsSync(join(home, 'data', file)), { interval: 1 }).toBe(true);
    process.kill(program.pid, 'SIGKILL');
    await creating;
    await program.quit();

    const after = await start({ home });
    // Wherever the kill fell, the next start continues at the recovery card, without a second
    // firstrun:create.
    expect((await status(after)).firstRun?.step).toBe('recovery-card');
    await ask(after, 'firstrun:acknowledge-card', { acknowledged: true, withoutPrinting: true });
    await ask(after, 'settings:write', { key: 'teacher.name', value: 'Kim Lee' });
  },
);

describe('what is missing blocks the program with the reason, and nothing is lost', () => {
  // An address where no message bus listens, so the program cannot reach the secret service.
  const noService = { env: { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nonexistent' } };

  // Each row names the fault, the file it concerns, the options for the start, and the title and
  // reason to expect. Without a file, the data stays whole and the surroundings are at fault.
  test.each<[string, string | undefined, StartOptions, string, string]>([
    [
      'the database is gone',
      'pellwick.sqlite3',
      {},
      'Orvane could not open your data',
      'Your class data is not where Orvane keeps it',
    ],
    [
      'the key file is damaged',
      'config.json',
      {},
      'Orvane could not open your data',
      "Orvane's key file could not be read (it is not valid JSON).",
    ],
    [
      'the secret service is away',
      undefined,
      noService,
      'Orvane cannot start on this computer',
      "This computer cannot store Orvane's key securely.",
    ],
    [
      'the secret service is locked',
      undefined,
      { keysLocked: true },
      'Orvane cannot start on this computer',
      "This computer cannot store Orvane's key securely.",
    ],
  ])('%s', async (_fault, file, options, blockedTitle, reason) => {
    const home = temporaryFolder();
    await cp(established, home, { recursive: true });
    const path = join(home, 'data', file ?? '');
    if (file) renameSync(path, `${path}.kept`);
    // The first 200 bytes alone are a JSON text that breaks off, so the file exists but cannot be
    // parsed.
    if (file === 'config.json') writeFileSync(path, readFileSync(`${path}.kept`).subarray(0, 200));

    const blocked = await start({ home, ...options });
    expect(await status(blocked)).toMatchObject({
      status: 'blocked',
      blockedTitle,
      blockedReason: expect.stringContaining(reason),
    });
    await blocked.page.getByRole('heading', { name: blockedTitle }).waitFor();
    // A missing database must stay missing: a new, empty one in its place would hide the loss.
    expect(existsSync(path)).toBe(file !== 'pellwick.sqlite3');
    await blocked.quit();

    if (file) renameSync(`${path}.kept`, path);
    // With the original file back and the usual options, the same data has to open.
    expect((await settings(await start({ home })))['teacher.name']).toBe('Kim Lee');
  });
});

test('a full disk refuses a change and then a launch in a sentence, and all is well with room', async (test) => {
  const disk = temporaryFolder();
  // A small disk in memory, so that filling it does not touch the computer's own. Where mounting
  // is not allowed, the test is skipped.
  const mounted = spawnSync('mount', ['-t', 'tmpfs', '-o', 'size=100m', 'tmpfs', disk]).status === 0;
  test.skip(!mounted, 'only root can make a small disk');
  onTestFinished(() => void spawnSync('umount', [disk]));

  const program = await start({ home: disk, from: established });
  const ballast = join(disk, 'ballast');
  // 100 MB here is 104,857,600 bytes, so 105,000,000 do not fit even on an empty disk. The write
  // fails after using up the room, and the partial file keeps the disk full.
  const fill = () => expect(() => writeFileSync(ballast, Buffer.alloc(105_000_000))).toThrow('ENOSPC');
  fill();
  const change = { key: 'school.name', value: 'x'.repeat(60_000) };
  expect(await program.call('settings:write', change)).toEqual({
    ok: false,
    error: expect.stringMatching(/^There is no room left on the disk. Nothing was changed/),
  });
  // The refused change has left no trace, and the settings can still be read on a full disk.
  expect(await settings(program)).toEqual({ 'teacher.name': 'Kim Lee' });
  rmSync(ballast);
  // The same program accepts the same change once there is room, without a restart.
  await ask(program, 'settings:write', change);

  await program.quit();
  // Deletes the browser's profile, so that the next start has to create a new one although the disk is full.
  rmSync(join(disk, 'data/chromium-profile'), { recursive: true });
  fill();
  const blocked = await start({ home: disk });
  expect((await status(blocked)).blockedReason).toContain('The disk that holds your class data is full.');
  await blocked.quit();
  rmSync(ballast);
  expect((await settings(await start({ home: disk })))['school.name']).toBe(change.value);
});

test('a disk that has become read-only blocks the program until it can write again', async (test) => {
  const home = temporaryFolder();
  await cp(established, home, { recursive: true });
  const data = join(home, 'data');
  // Adds the data folder as the last argument, so the first call mounts the folder onto itself.
  // That makes it a mount of its own, which can then become read-only without affecting the rest
  // of the disk.
  const mount = (...args: string[]) => spawnSync('mount', [...args, data]).status === 0;
  test.skip(!mount('--bind', data), 'only root can make a disk read-only');
  onTestFinished(() => void spawnSync('umount', [data]));

  mount('-o', 'remount,bind,ro');
  const blocked = await start({ home });
  expect((await status(blocked)).blockedReason).toMatch(/^This computer does not let Orvane write/);
  await blocked.quit();
  mount('-o', 'remount,bind,rw');
  expect((await settings(await start({ home })))['teacher.name']).toBe('Kim Lee');
});

test('a browser that crashed while the computer had another name keeps nobody out', async () => {
  const home = temporaryFolder();
  await cp(established, home, { recursive: true });
  // Chromium's lock is a link that names the computer and the process. This one points to another
  // computer, as if the name had changed after a crash.
  symlinkSync('another-name-4711', join(home, 'data/chromium-profile/SingletonLock'));
  expect((await status(await start({ home }))).status).toBe('ready');
});

test('two copies started at once: one gives way, the other works', async () => {
  const home = temporaryFolder();
  await cp(established, home, { recursive: true });
  // Either copy can win the race, so the results are sorted by outcome and not by position.
  const copies = await Promise.allSettled([start({ home }), start({ home })]);
  const [working] = copies.flatMap((copy) => (copy.status === 'fulfilled' ? [copy.value] : []));
  const [refused] = copies.flatMap((copy) => (copy.status === 'rejected' ? [copy.reason.message] : []));
  // The copy that gives way ends with code 0: it is a normal end and not a crash.
  expect(refused).toMatch(/^The program ended with 0/);
  expect((await settings(working as Program))['teacher.name']).toBe('Kim Lee');
});
