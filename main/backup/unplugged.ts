import { existsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { BackupFailed } from './archive';
import { writtenInto } from './ledger';
import { lastTrouble } from './trouble';

/** A stick that is not plugged in would come back as a new folder of the same name on the computer’s own disk. */
export function assertNotUnplugged(dataDir: string, folder: string): void {
  if (existsSync(folder) || writtenInto(dataDir, folder).length === 0) return;
  throw new BackupFailed(
    `Your backup folder (${folder}) is not there. If it is on a stick or another disk, plug that in and back up again. Otherwise choose a new folder on the Backups screen.`,
  );
}

/**
 * The earlier backups of this folder, when none of them is in it: the place of a stick can stay behind as an empty folder.
 * What was written there meanwhile does not make up for them. A new stick in that place is none of this.
 */
export function earlierOnesAway(dataDir: string, folder: string): string[] {
  const earlier = lastTrouble()?.away ?? writtenInto(dataDir, folder);
  return isMounted(folder) || earlier.some((path) => existsSync(path)) ? [] : earlier;
}

function isMounted(folder: string): boolean {
  const deviceOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.dev;
  return deviceOf(folder) !== deviceOf(dirname(folder));
}
