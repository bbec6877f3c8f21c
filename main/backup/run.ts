import type { BackupRunResult } from '#shared/backup/replies';
import { nowIso } from '#shared/time';
import { forTheLog } from '../ipc/door';
import { backupFolder } from '../settings';
import { requireBlobs, requireDb, requirePaths, requirePlatform, state } from '../state';
import { tellMainWindow } from '../windows';
import { BackupFailed, createBackup } from './archive';
import { assertNotUnplugged } from './ledger';
import { recordAndPrune } from './settle';
import { describeTrouble, keepTrouble, troubleOf } from './trouble';

/**
 * The one routine backup: at launch, daily, at quit, on demand, and after a passphrase change. What goes wrong is kept
 * until one goes well, whoever asked for it.
 */
export function runBackup(): BackupRunResult {
  const folder = backupFolder();
  if (!folder) return { skipped: 'No backup folder is set yet.' };
  try {
    return backUpTo(folder);
  } catch (error) {
    console.error(`[backup] failed: ${forTheLog(error)}`);
    const trouble = troubleOf(error);
    keepTrouble(trouble);
    tellMainWindow('backup:state-changed', { trouble: true });
    throw new BackupFailed(describeTrouble(trouble, requireDb(), requireBlobs()));
  }
}

function backUpTo(folder: string): BackupRunResult {
  const { config, masterKey, blobs } = state;
  if (!config || !masterKey) throw new Error('Orvane is not unlocked yet.');

  const { dataDir, dbPath, blobDir } = requirePaths();
  assertNotUnplugged(dataDir, folder);
  const { required, optional } = blobs?.blobIdsForBackup() ?? { required: [], optional: [] };
  const written = createBackup({
    sourcePath: dbPath,
    blobDir,
    blobIds: required,
    optionalBlobIds: optional,
    destinationDir: folder,
    key: masterKey,
    slotB: config.slotB,
    appVersion: requirePlatform().app.version,
  });
  const { damagedBlobs: damaged, absentOptionalBlobs } = written;
  const { pruned, notOurs } = recordAndPrune(dataDir, folder, written);
  keepTrouble(damaged.length > 0 ? { damaged } : null);
  tellMainWindow('backup:state-changed', { lastBackupAt: nowIso(), filename: written.filename });
  return {
    published: written.filename,
    pruned,
    removedFilesNotCarried: absentOptionalBlobs.length,
    notOurs,
  };
}
