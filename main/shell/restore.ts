import { dirname } from 'node:path';
import type { RestoreOutcome, RestorePreviewView, SealedElsewhere } from '#shared/backup/replies';
import { nowIso, toLocalIso } from '#shared/time';
import {
  type BackupManifest,
  hasLiveData,
  type InspectedArchive,
  inspectArchive,
  interruptBackup,
  keepForGood,
  keepNewestBackup,
  keepTrouble,
  listArchives,
  performRestore,
  preMigrationBackup,
  type RestorePreview,
  RestoreRefused,
} from '../backup';
import { DatabaseKeyError } from '../db/connection';
import { forTheLog } from '../ipc/door';
import { changeKeysAlone } from '../key-file';
import {
  assertSlotAOpens,
  CONFIG_VERSION,
  type KeyConfig,
  KeyVerificationFailed,
  readConfig,
  sealForThisComputer,
  unlockWithSlotA,
} from '../keys';
import { keysEqual } from '../keys/slot-b';
import { backupFolder } from '../settings';
import { block, requirePaths, requirePlatform, state } from '../state';
import { finishWork } from '../steps';
import { tellMainWindow } from '../windows';
import { highestKnownSchema, openLiveDatabase, shippedMigrations } from './live-database';
import { reasonFor, unlock } from './unlock';

/** Preview and restore need no key and no open database: they are made for a new computer and a backup on a stick. */

interface ArchiveRequest {
  archivePath: string;
  passphrase?: string;
}

export async function previewRestore(request: ArchiveRequest): Promise<RestorePreviewView | SealedElsewhere> {
  const paths = requirePaths();
  let preview: RestorePreview;
  try {
    ({ preview } = await inspect(request, 'to open the backup'));
  } catch (error) {
    if (error instanceof DatabaseKeyError && !request.passphrase) return { needsItsPassphrase: true };
    throw error;
  }
  return {
    createdAt: preview.createdAt,
    newer: newerBeside(preview),
    appVersion: preview.manifest.appVersion,
    schemaVersion: preview.schemaVersion,
    fileCount: preview.blobCount,
    totalBytes: preview.totalBytes,
    students: preview.students,
    schoolYears: preview.schoolYears,
    willKeepACopy: hasLiveData(paths),
  };
}

/**
 * Finds a newer backup in the same folder. Leaves out those with another passphrase: they can be of another class, or of the
 * new computer, which is still empty. If a backup is dated in the future, the clock was wrong then. Never throws, because
 * the preview does not depend on this.
 */
function newerBeside(opened: RestorePreview): RestorePreviewView['newer'] {
  try {
    const newer = listArchives(dirname(opened.archivePath)).find(
      ({ createdAt, slotBSalt }) =>
        createdAt > new Date(opened.createdAt) &&
        createdAt <= new Date() &&
        slotBSalt === opened.manifest.slotB.salt,
    );
    return newer ? { createdAt: newer.createdAt.toISOString(), filename: newer.filename } : null;
  } catch {
    return null;
  }
}

export function applyRestore(request: ArchiveRequest & { confirmed: boolean }): Promise<RestoreOutcome> {
  return changeKeysAlone(async () => {
    if (!request.confirmed) throw new RestoreRefused('A restore has to be confirmed.');
    const { dataDir } = requirePaths();
    const inspected = await inspect(request, 'to restore');
    // Protects the archive from being replaced by another backup of the same day: one that is being written now, or one that
    // is made before older data is upgraded after the restore.
    keepForGood(dataDir, request.archivePath);
    await finishWork();
    // The teacher may restore the wrong archive, and then needs the newest backup. If the current data does not open, the
    // backup folder is unknown, because that setting is stored in the data. The folder of this archive is probably the right
    // one.
    keepNewestBackup();
    keepNewestBackup(dirname(request.archivePath));
    // From here on everything is synchronous, so no other call can use the data meanwhile.
    const outcome = replaceLiveData(inspected, Boolean(request.passphrase));
    // Stores which files are damaged. On a new computer the next screen opens at once, so only this tells the teacher.
    const { damagedBlobs: damaged } = outcome;
    keepTrouble(damaged.length > 0 ? { damaged } : null);
    tellMainWindow('backup:state-changed', { trouble: damaged.length > 0 });
    return outcome;
  });
}

/**
 * Backs up what the teacher has entered since the last backup, so that she can go back to that as well. Goes on if
 * attachments or the backup folder are missing, like the backup before an upgrade: that may be the reason for the restore.
 */
function backUpToday({ archive, key }: InspectedArchive): void {
  if (!hasLiveData(requirePaths())) return;
  const { masterKey, config } = state;
  // If the program has lost its key, the key from the recovery card opens the current data as well.
  const [itsKey, slotB] =
    masterKey && config ? [masterKey, config.slotB] : ([key, archive.manifest.slotB] as const);
  try {
    const { path } = preMigrationBackup(itsKey, highestKnownSchema(), backupFolder(), slotB);
    keepForGood(requirePaths().dataDir, path);
  } catch (error) {
    // If the current data cannot be read, that is a reason to restore, not a reason to stop.
    console.warn(`[backup] what is replaced is in no backup: ${forTheLog(error)}`);
  }
}

function inspect({ archivePath, passphrase }: ArchiveRequest, purpose: string): Promise<InspectedArchive> {
  const key = passphrase ? undefined : state.masterKey;
  if (!passphrase && !key)
    throw new RestoreRefused(
      `This computer has no key yet, so the recovery passphrase from your card is needed ${purpose}.`,
    );
  const { dataDir } = requirePaths();
  return inspectArchive({ archivePath, dataDir, migrations: shippedMigrations(), key, passphrase });
}

function replaceLiveData(inspected: InspectedArchive, byPassphrase: boolean): RestoreOutcome {
  const { archive, key } = inspected;
  const paths = requirePaths();
  const newConfig = byPassphrase ? configForRestoredKey(archive.manifest, key) : undefined;

  // The unfinished backup in the background takes up space.
  interruptBackup();
  const wasOpen = state.db !== undefined;
  let result: ReturnType<typeof performRestore>;
  try {
    result = performRestore(
      { archive, key, appSchemaVersion: highestKnownSchema(), paths, newConfig },
      () => {
        // This backup may use the last space on the disk. So it comes after all steps that need space.
        backUpToday(inspected);
        closeLiveDatabase();
      },
    );
  } catch (error) {
    // The error message says that nothing has changed. So the data that was open has to be open again.
    if (wasOpen && !state.db) unlock();
    throw error;
  }

  // The key file has to belong to the new key. Otherwise new backups would have a recovery card that does not open them.
  state.masterKey = key;
  if (byPassphrase) state.config = newConfig;
  const outcome = {
    ...result,
    // Without a typed passphrase, the current one stays. The teacher may no longer know the one of this backup.
    hasOtherPassphrase: state.config !== undefined && state.config.slotB.salt !== archive.manifest.slotB.salt,
  };
  if (!state.config) {
    block(
      'Your data is restored, but this computer cannot store the key',
      'The restore finished and your class data is on this computer. This computer’s secure key store is unavailable, so Orvane cannot remember the key for next time — you will need the recovery passphrase again on every launch until that is fixed.',
    );
    return { ...outcome, keyPersisted: false, status: 'blocked', inheritedBackupFolder: null };
  }
  try {
    if (newConfig) state.config = readBackConfig(key);
    openLiveDatabase(key);
  } catch (error) {
    // For example on a full disk. This does not throw: the teacher would read that nothing was changed, but her data has
    // already been replaced.
    block('Your data is restored, but Orvane could not open it', reasonFor(error));
    return { ...outcome, keyPersisted: true, status: 'blocked' };
  }
  state.status = 'ready';
  return { ...outcome, keyPersisted: true, status: 'ready' };
}

/**
 * Creates the key file that opens the restored data on this computer. The recovery card that opened the archive stays valid.
 * Checks the new key file before anything is changed. Returns undefined if this computer cannot store a key.
 */
function configForRestoredKey(manifest: BackupManifest, key: Uint8Array): KeyConfig | undefined {
  const { secureStorage } = requirePlatform();
  if (!secureStorage.isEncryptionAvailable()) return undefined;
  const slotA = sealForThisComputer(secureStorage, key);
  assertSlotAOpens(secureStorage, slotA, key);
  return {
    version: CONFIG_VERSION,
    slotA,
    slotB: manifest.slotB,
    recoveryCardIssuedAt: toLocalIso(new Date(manifest.createdAt)),
    recoveryCardAcknowledgedAt: nowIso(),
  };
}

function readBackConfig(key: Uint8Array): KeyConfig {
  const config = readConfig(requirePaths().configPath);
  if (!keysEqual(unlockWithSlotA(requirePlatform().secureStorage, config), key))
    throw new KeyVerificationFailed('A', 'the key that came back was a different key');
  return config;
}

function closeLiveDatabase(): void {
  const { db } = state;
  delete state.db;
  delete state.blobs;
  db?.close();
}
