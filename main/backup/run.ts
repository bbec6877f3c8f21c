import type { BackupRunResult } from '#shared/backup/replies';
import { nowIso } from '#shared/time';
import { backupFolder } from '../settings';
import { requirePaths, requirePlatform, state } from '../state';
import { tellMainWindow } from '../windows';
import { createBackup } from './archive';
import { recordAndPrune } from './settle';

/** The one routine backup: at launch, daily, at quit, on demand, and after a passphrase change. */
export function runBackup(): BackupRunResult {
  const folder = backupFolder();
  if (!folder) return { skipped: 'No backup folder is set yet.' };
  const { config, masterKey, blobs } = state;
  if (!config || !masterKey) throw new Error('Orvane is not unlocked yet.');

  const { dataDir, dbPath, blobDir } = requirePaths();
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
  const { pruned, notOurs } = recordAndPrune(dataDir, folder, written);
  tellMainWindow('backup:state-changed', { lastBackupAt: nowIso(), filename: written.filename });
  return {
    published: written.filename,
    pruned,
    removedFilesNotCarried: written.absentOptionalBlobs.length,
    notOurs,
  };
}
