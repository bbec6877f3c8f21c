import { Refusal } from '#shared/refusal';
import { diskFault } from '../disk-faults';
import { forTheLog } from '../ipc/door';
import type { Steps } from '../steps';

/** Tells a failing disk under the backup folder from damaged class data: whoever restores for the former loses work. */

class BackupDiskFails extends Refusal {
  constructor() {
    super(
      'Your backup folder did not give back what Orvane had written into it: its disk may be failing. Choose a folder on another disk, on the Backups screen. The class data on this computer is whole.',
    );
  }
}

/** What the engine says of a damaged page. Its rows can break any rule. */
export const isDamage = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && /^SQLITE_(CORRUPT|NOTADB|CONSTRAINT)/.test(String(error.code));

/** Reads what was written just now. Whatever is wrong with it has come about on that disk. */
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
