import { Refusal } from '#shared/refusal';
import { diskFault } from '../disk-faults';
import { forTheLog } from '../ipc/door';
import type { Steps } from '../steps';

/**
 * Distinguishes damaged class data from a failing disk under the backup folder. Damaged data has to be restored. If only the
 * backup disk fails, a restore would lose the teacher's latest work.
 */

class BackupDiskFails extends Refusal {
  constructor() {
    super(
      'Your backup folder did not give back what Orvane had written into it: its disk may be failing. Choose a folder on another disk, on the Backups screen. The class data on this computer is whole.',
    );
  }
}

/**
 * Whether SQLite reports damaged data. Constraint errors count as well, because the rows of a damaged page can break any
 * constraint.
 */
export const isDamage = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && /^SQLITE_(CORRUPT|NOTADB|CONSTRAINT)/.test(String(error.code));

/**
 * Runs steps that read what has just been written to the backup folder. If the data is wrong, the disk of that folder is to
 * blame.
 */
export function* readBack<T>(steps: Steps<T>): Steps<T> {
  try {
    return yield* steps;
  } catch (error) {
    if (diskFault(error)) throw error;
    return blameBackupDisk(error);
  }
}

export function blameBackupDisk(found: unknown): never {
  console.error(`[backup] it did not read back as written: ${forTheLog(found)}`);
  throw new BackupDiskFails();
}
