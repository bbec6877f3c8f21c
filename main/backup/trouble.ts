import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BlobStore } from '../blobs/store';
import type { Db } from '../db/sql';
import { deleteRetrying, writeFileAtomic } from '../disk';
import { diskFault, isDiskFull } from '../disk-faults';
import { whereFiled } from '../files';
import { backupFolder, hasLostBackupFolder } from '../settings';
import { type BackupTrouble, state } from '../state';
import { tellMainWindow } from '../windows';
import { BlobsMissing } from './archive';
import { isDamage } from './backup-disk';

/**
 * Stores what was wrong with the last backup, until a backup succeeds. Most backups are made while nobody watches, and at
 * quit no window is left to show an error. The record is a file and not in the database, because every archive contains the
 * database. It names no child.
 */

const FILENAME = 'backup-trouble.json';
const MOST_NAMED = 3;

export function keepTrouble(trouble: BackupTrouble | null): void {
  // Also kept in memory: a full disk often makes a backup fail, and then this file cannot be written either.
  state.backupTrouble = trouble;
  const path = state.paths && join(state.paths.dataDir, FILENAME);
  if (!path) return;
  try {
    if (trouble) writeFileAtomic(path, JSON.stringify(trouble));
    else deleteRetrying(path);
  } catch (error) {
    console.warn(`[backup] what went wrong could not be kept: ${(error as Error).message}`);
  }
}

export function troubleOf(error: unknown): BackupTrouble {
  return error instanceof BlobsMissing ? { missing: error.blobIds } : { reason: reasonOf(error) };
}

function reasonOf(error: unknown): string {
  // SQLite's own message is in the log.
  if (isDamage(error))
    return 'The file that holds your class data is damaged in one place, so no whole backup can be made of it. Keep the backups that you have, and restore the newest one.';
  if (isDiskFull(error))
    return 'There is no room left in your backup folder. Delete older backups from it and empty the trash, or choose another folder on the Backups screen.';
  const fault = diskFault(error);
  return fault
    ? `${fault} If it stays so, choose another folder on the Backups screen.`
    : (error as Error).message;
}

/**
 * Returns what was wrong with the last backup since the start. If there was none yet, returns what the last run of the
 * program stored.
 */
export function lastTrouble(): BackupTrouble | null {
  const { paths, backupTrouble: sinceStart } = state;
  if (sinceStart !== undefined || !paths) return sinceStart ?? null;
  try {
    return readTrouble(join(paths.dataDir, FILENAME));
  } catch {
    return null;
  }
}

/**
 * Called when the teacher chooses a backup folder. From then on, earlier backups that are not in it are no longer reported
 * as missing.
 */
export function backupFolderChosen(): void {
  const { away, ...rest } = lastTrouble() ?? {};
  if (away) keepTrouble(Object.keys(rest).length > 0 ? rest : null);
  tellMainWindow('backup:state-changed', { trouble: backupTrouble() !== null });
}

const NO_FOLDER =
  'No backups are made at the moment: a restore does not bring the backup folder back into use. Choose a folder, and they go on.';

/** Returns sentences for the screen, or null if all is well. */
export function backupTrouble(): string | null {
  const { db, blobs } = state;
  if (!db || !blobs) return null;
  try {
    const trouble = lastTrouble();
    const sentences = [
      ...(hasLostBackupFolder(db) ? [NO_FOLDER] : []),
      ...(trouble ? [describeTrouble(trouble, db, blobs)] : []),
    ];
    return sentences.join(' ') || null;
  } catch {
    return null;
  }
}

function readTrouble(path: string): BackupTrouble | null {
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : null;
}

export function describeTrouble(trouble: BackupTrouble, db: Db, blobs: BlobStore): string {
  const { reason, missing, damaged, away, unrecorded } = trouble;
  const files = (ids: string[], fault: string) => {
    const named = whereFiled(db, blobs, ids.slice(0, MOST_NAMED));
    const more = ids.length > MOST_NAMED ? [`and ${ids.length - MOST_NAMED} more`] : [];
    const are = ids.length === 1 ? 'a file is' : `${ids.length} files are`;
    return `${are} ${fault} on this computer: ${[...named, ...more].join('; ')}.`;
  };
  if (missing) {
    const them = missing.length === 1 ? 'it' : 'them';
    return `The last backup was not written: ${files(missing, 'missing')} Remove ${them} on the Files screen, and backups go on. An older backup may still hold ${them}.`;
  }
  if (reason) return `The last backup was not written. ${reason}`;
  const buts: string[] = [];
  if (damaged) {
    const [it, one] = damaged.length === 1 ? ['it', 'the damaged one'] : ['them', 'the damaged ones'];
    buts.push(
      `${files(damaged, 'damaged')} An older backup may still hold ${it} whole, so none is removed for now. Attach ${it} again if you can, and destroy ${one} on the Files screen.`,
    );
  }
  if (away)
    buts.push(
      `none of your earlier ones is in its folder (${backupFolder(db)}). If they are on a stick or another disk, it is not plugged in, and this one is on the computer’s own disk: plug it in and back up again. If you have removed them yourself, choose the folder once more.`,
    );
  if (unrecorded)
    buts.push(
      'this computer’s own disk is full or cannot be written to. Free some space there. Until then no older backup is removed.',
    );
  return `The last backup was written, but ${buts.join(' Also, ')}`;
}
