import { existsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { BackupFailed } from './archive';
import { writtenInto } from './ledger';
import { lastTrouble } from './trouble';

/**
 * Throws if the folder held backups and is gone, such as when its stick is not plugged in. Otherwise the backup would create
 * a new folder of the same name on the computer's own disk.
 */
export function assertNotUnplugged(dataDir: string, folder: string): void {
  if (existsSync(folder) || writtenInto(dataDir, folder).length === 0) return;
  throw new BackupFailed(
    `Your backup folder (${folder}) is not there. If it is on a stick or another disk, plug that in and back up again. Otherwise choose a new folder on the Backups screen.`,
  );
}

/**
 * Returns the earlier backups of this folder if all of them are gone, and otherwise none. Their stick may be unplugged then,
 * even if the folder still exists. Backups that were written into it since then do not count as earlier ones. If another
 * disk is mounted there, such as a new stick, returns none.
 */
export function earlierOnesAway(dataDir: string, folder: string): string[] {
  const earlier = lastTrouble()?.away ?? writtenInto(dataDir, folder);
  return isMounted(folder) || earlier.some((path) => existsSync(path)) ? [] : earlier;
}

function isMounted(folder: string): boolean {
  const deviceOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.dev;
  return deviceOf(folder) !== deviceOf(dirname(folder));
}
