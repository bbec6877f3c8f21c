import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { turnOff, turnOn } from '../backup/testing/computer';
import { userVersion } from '../db/connection';
import { readConfig } from '../keys';
import { readSetting } from '../settings';
import { requireDb, requirePaths, requirePlatform, state } from '../state';
import { acknowledgeCard, createInstallation } from './first-run';
import { appStatus } from './status';
import { unlock } from './unlock';

const passphrase = 'copper lantern meadow violin';
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'first-run-'));
  turnOn(folder);
});
afterEach(() => {
  turnOff();
  rmSync(folder, { recursive: true });
});

function relaunch(): void {
  turnOn(folder);
  unlock();
}

describe('first run', () => {
  it('makes one key however often it is asked, and opens after the card step', async () => {
    expect(appStatus().firstRun?.step).toBe('details');
    const calls = await Promise.allSettled([
      createInstallation({ passphrase, teacherName: 'Kim Lee', schoolName: '' }),
      createInstallation({ passphrase }),
    ]);
    expect(calls.map((call) => call.status)).toEqual(['fulfilled', 'rejected']);
    expect(calls[1]).toMatchObject({ reason: { message: expect.stringContaining('already set up') } });
    expect(readSetting(requireDb(), 'teacher.name')).toBe('Kim Lee');
    expect(readSetting(requireDb(), 'school.name')).toBeNull();
    expect(existsSync(requirePaths().fallbackBackupDir)).toBe(false);

    relaunch();
    expect(appStatus().firstRun?.step).toBe('recovery-card');
    expect(acknowledgeCard({ acknowledged: false })).toEqual({ status: 'first-run' });
    expect(() => acknowledgeCard({ acknowledged: true })).toThrow('No recovery card has been made yet.');
    expect(acknowledgeCard({ acknowledged: true, withoutPrinting: true })).toMatchObject({ status: 'ready' });
    expect(appStatus()).toMatchObject({
      status: 'ready',
      firstRun: null,
      schemaVersion: userVersion(requireDb()),
    });
    expect(readConfig(requirePaths().configPath).recoveryCardAcknowledgedAt).toBeDefined();
  });

  it('begins again after it failed half way, as on a full disk', async () => {
    const { app } = requirePlatform();
    const { folder: whole } = app;
    mkdirSync(join(folder, 'db/migrations'), { recursive: true });
    writeFileSync(join(folder, 'db/migrations/001_first.sql'), 'CREATE nothing');
    Object.assign(app, { folder });
    await expect(createInstallation({ passphrase })).rejects.toThrow('nothing');
    expect(readdirSync(requirePaths().dataDir)).toEqual([]);
    expect(appStatus().firstRun?.step).toBe('details');
    Object.assign(app, { folder: whole });
    await createInstallation({ passphrase });
    expect(appStatus().firstRun?.step).toBe('recovery-card');
  });

  it('moves data that has lost its key out of the way and keeps it', async () => {
    writeFileSync(requirePaths().dbPath, 'sealed with another key');
    await createInstallation({ passphrase });
    const [copy = ''] = readdirSync(join(requirePaths().dataDir, 'safety-copies'));
    expect(
      readFileSync(join(requirePaths().dataDir, 'safety-copies', copy, 'pellwick.sqlite3'), 'utf8'),
    ).toBe('sealed with another key');
  });

  it('does not let the teacher into a program without data', () => {
    state.config = {} as never;
    expect(() => acknowledgeCard({ acknowledged: true, withoutPrinting: true })).toThrow(
      'has not been set up yet',
    );
    expect(state.status).toBe('first-run');
  });
});

describe('class data that has gone missing', () => {
  it('is never replaced by an empty file, and no attachment is swept', async () => {
    await createInstallation({ passphrase });
    acknowledgeCard({ acknowledged: true, withoutPrinting: true });
    const { blobDir, dbPath } = requirePaths();
    const attachment = join(blobDir, `${'a'.repeat(32)}.orvblob`);
    writeFileSync(attachment, 'a photo');
    rmSync(dbPath);
    relaunch();
    expect(state.blockedReason).toMatch(/^Your class data is not where Orvane keeps it/);
    expect(existsSync(dbPath)).toBe(false);
    writeFileSync(dbPath, '');
    relaunch();
    expect(state.blockedReason).toMatch(/^Your class data is not where Orvane keeps it/);
    expect(existsSync(attachment)).toBe(true);
  });
});
