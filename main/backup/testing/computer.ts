import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform, SecureStorage } from '../../../platform/types';
import { initializeKeys, readConfig, unlockWithSlotA, writeConfig } from '../../keys';
import { type AppPaths, buildAppPaths } from '../../paths';
import { writeSetting } from '../../settings';
import { openLiveDatabase } from '../../shell/live-database';
import { requireDb, requirePaths, requirePlatform, state } from '../../state';
import { listArchives } from '../archive';
import { archiveKey, writeLedger } from '../ledger';

/** A whole computer in one folder, for tests: `data` is its data root and `backups` the backup folder. */

export const PROJECT_FOLDER = join(import.meta.dirname, '../../..');

/** Opens only what was sealed under the same account name. */
export function secureStorage(account = 'teacher', available = true): SecureStorage {
  return {
    isEncryptionAvailable: () => available,
    encryptString: (text) => Buffer.from(`${account}:${text}`),
    decryptString: (sealed) => {
      const [owner, text = ''] = Buffer.from(sealed).toString().split(':');
      if (owner !== account) throw new Error('sealed by another account');
      return text;
    },
  };
}

export function turnOn(folder: string, projectFolder = PROJECT_FOLDER, storage = secureStorage()): AppPaths {
  turnOff();
  const paths = buildAppPaths(join(folder, 'data'));
  mkdirSync(paths.dataDir, { recursive: true });
  const platform = { app: { version: '1.0.7', folder: projectFolder }, secureStorage: storage };
  Object.assign(state, { status: 'first-run', paths, platform: platform as unknown as Platform });
  return paths;
}

export function turnOff(): void {
  state.db?.close();
  for (const member of ['db', 'blobs', 'config', 'masterKey', 'paths'] as const) delete state[member];
}

/** What the program does at every start, once the data folder is known. */
export function unlock(): void {
  const { configPath } = requirePaths();
  state.config = readConfig(configPath);
  state.masterKey = unlockWithSlotA(requirePlatform().secureStorage, state.config);
  openLiveDatabase(state.masterKey);
  state.status = 'ready';
}

/** A computer in use: a passphrase, a school year, one child, one attachment, and a backup folder. */
export async function setUp(folder: string, passphrase: string, child: string): Promise<AppPaths> {
  const paths = turnOn(folder);
  const { config, masterKey } = await initializeKeys(secureStorage(), passphrase);
  state.config = { ...config, recoveryCardAcknowledgedAt: '2026-08-20T08:00:00' };
  writeConfig(paths.configPath, state.config);
  state.masterKey = masterKey;
  // An established computer refuses to make new data, so the file has to be there.
  delete state.config.recoveryCardAcknowledgedAt;
  openLiveDatabase(masterKey);
  state.config = readConfig(paths.configPath);
  state.status = 'ready';
  addChild(child);
  state.blobs?.importBytes(Buffer.from(`letter about ${child}`), { name: 'letter.txt', mime: 'text/plain' });
  writeSetting(requireDb(), 'backup.folder', join(folder, 'backups'));
  return paths;
}

/** For a computer whose folder was copied: its backups are the copied ones, and it wrote them. */
export function moveIn(folder: string): void {
  const { dataDir } = requirePaths();
  const backups = join(folder, 'backups');
  writeSetting(requireDb(), 'backup.folder', backups);
  writeLedger(dataDir, new Set(listArchives(backups).map((archive) => archiveKey(archive.path))));
}

export function addChild(name: string): void {
  requireDb()
    .prepare('INSERT INTO student (id, first_name, last_name, created_at, updated_at) VALUES (?, ?, ?, ?, ?)')
    .run(name, name, 'Alvarez', '2026-08-20T08:00:00', '2026-08-20T08:00:00');
}

export function children(): string[] {
  const rows = requireDb().prepare('SELECT first_name AS name FROM student ORDER BY rowid').all();
  return (rows as { name: string }[]).map((row) => row.name);
}

/** Every attachment, opened and checked. */
export function letters(): string[] {
  const { blobs } = state;
  return (blobs?.liveBlobIds() ?? []).map((id) => Buffer.from(blobs?.read(id).data ?? []).toString());
}
