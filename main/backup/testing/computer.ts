import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform, SecureStorage } from '../../../platform/types';
import { attach } from '../../files/filing';
import { type AppPaths, buildAppPaths } from '../../paths';
import { writeSetting } from '../../settings';
import { acknowledgeCard, createInstallation } from '../../shell/first-run';
import { requireBlobs, requireDb, requirePaths, state } from '../../state';
import { listArchives } from '../archive';
import { archiveKey, writeLedger } from '../ledger';

/** Simulates a whole computer in one folder: `data` is its data root, and `backups` the backup folder. */

export const PROJECT_FOLDER = join(import.meta.dirname, '../../..');

/** Decrypts only what was encrypted under the same account name. */
export function secureStorage(account = 'teacher', available = true): SecureStorage {
  return {
    isEncryptionAvailable: () => available,
    isKeyReadable: () => false,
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
  for (const member of ['db', 'blobs', 'config', 'masterKey', 'paths', 'backupTrouble'] as const)
    delete state[member];
}

/** Sets up a computer in use, with a passphrase, one child, one attachment and a backup folder. */
export async function setUp(folder: string, passphrase: string, child: string): Promise<void> {
  turnOn(folder);
  await createInstallation({ passphrase });
  acknowledgeCard({ acknowledged: true, withoutPrinting: true });
  addChild(child);
  addLetter(child, `letter about ${child}`);
  writeSetting(requireDb(), 'backup.folder', join(folder, 'backups'));
}

/**
 * Call this after a computer's folder was copied to `folder`. The copy then uses its own backup folder, and counts the
 * archives there as written by itself.
 */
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

export function addLetter(child: string, text: string): void {
  const file = { name: 'letter.txt', mime: 'text/plain' };
  const scope = { kind: 'student' as const, studentIds: [child] };
  attach(requireDb(), requireBlobs(), Buffer.from(text), file, { scope });
}

export function children(): string[] {
  const rows = requireDb().prepare('SELECT first_name AS name FROM student ORDER BY rowid').all();
  return (rows as { name: string }[]).map((row) => row.name);
}

/** Returns the text of every attachment. Throws if one is missing or damaged. */
export function letters(): string[] {
  const blobs = requireBlobs();
  return blobs.liveBlobIds().map((id) => Buffer.from(blobs.read(id).data).toString());
}
