import type { BackupRunResult } from '#shared/backup/replies';
import { nowIso } from '#shared/time';
import { forTheLog } from '../ipc/door';
import { backupFolder } from '../settings';
import { requireBlobs, requireDb, requirePaths, requirePlatform, state } from '../state';
import { betweenCalls, breakOff, type Steps, toEnd } from '../steps';
import { tellMainWindow } from '../windows';
import { BackupFailed, createBackupInSteps } from './archive';
import { assertNotUnplugged } from './ledger';
import { recordAndPrune } from './settle';
import { describeTrouble, keepTrouble, troubleOf } from './trouble';

/** The one that is made between the window's calls. */
let underWay: Steps<BackupRunResult> | undefined;

/** At quit, on demand, and after a passphrase change: in one go, and in place of the one under way. */
export function runBackup(): BackupRunResult {
  interruptBackup();
  underWay = undefined;
  return toEnd(backUp());
}

/** At launch and daily, while she works. Where it was interrupted, it begins anew. */
export async function runBackupBetweenCalls(): Promise<void> {
  if (underWay) return;
  underWay = backUp();
  try {
    while (underWay && !(await betweenCalls(underWay, sameFiles()))) underWay &&= backUp();
  } finally {
    underWay = undefined;
  }
}

/** A file that she destroys is in no archive from then on. */
function sameFiles(): () => boolean {
  const { blobs } = state;
  const destroyed = blobs?.destroyed;
  return () => blobs?.destroyed === destroyed;
}

/** Before the data is closed. */
export function interruptBackup(): void {
  breakOff(underWay);
}

/** The one routine backup. What goes wrong is kept until one goes well, whoever asked for it. */
function* backUp(): Steps<BackupRunResult> {
  const folder = backupFolder();
  if (!folder) return { skipped: 'No backup folder is set yet.' };
  try {
    return yield* backUpTo(folder);
  } catch (error) {
    console.error(`[backup] failed: ${forTheLog(error)}`);
    const trouble = troubleOf(error);
    keepTrouble(trouble);
    tellMainWindow('backup:state-changed', { trouble: true });
    throw new BackupFailed(describeTrouble(trouble, requireDb(), requireBlobs()));
  }
}

function* backUpTo(folder: string): Steps<BackupRunResult> {
  const { config, masterKey, blobs } = state;
  if (!config || !masterKey) throw new Error('Orvane is not unlocked yet.');

  const { dataDir, dbPath, blobDir } = requirePaths();
  assertNotUnplugged(dataDir, folder);
  const { required, optional } = blobs?.blobIdsForBackup() ?? { required: [], optional: [] };
  const written = yield* createBackupInSteps({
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
