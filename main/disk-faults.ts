import { statfsSync } from 'node:fs';

const NO_ROOM = 'There is no room left on the disk.';

/** The browser writes about a fifth of it as it starts. */
const LEAST_ROOM_BYTES = 32 * 1024 ** 2;

export const DISK_FULL =
  'The disk that holds your class data is full. Make room on it, then start Orvane again. Nothing of your class data is lost.';

/** Whether a browser could not even start with its profile there. */
export function isAlmostFull(folder: string): boolean {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize < LEAST_ROOM_BYTES;
}

/** What the system reports of a disk in codes, as a teacher would say it. */
const SENTENCES = new Map(
  Object.entries({
    [NO_ROOM]: ['ENOSPC', 'EDQUOT', 'EFBIG', 'SQLITE_FULL'],
    'That disk is write-protected.': ['EROFS', 'SQLITE_READONLY'],
    'This computer does not let Orvane use that place.': ['EACCES', 'EPERM'],
    'That place is not there. If it is on a stick or another disk, plug that in.': [
      'ENOENT',
      'ENODEV',
      'ENXIO',
      'SQLITE_CANTOPEN',
    ],
    'Something else of that name is in the way.': ['EEXIST', 'ENOTDIR', 'EISDIR'],
    'That disk could not be read or written. It may have been pulled out, or be failing.': [
      'EIO',
      'SQLITE_IOERR',
    ],
  }).flatMap(([sentence, codes]) => codes.map((code) => [code, sentence])),
);

/** Nothing for an error that is not about a disk. Its code is in the log. */
export function diskFault(error: unknown): string | undefined {
  if (!(error instanceof Error && 'code' in error)) return undefined;
  // The engine says more than one such code has room for: SQLITE_IOERR_WRITE.
  const code = String(error.code).replace(/^(SQLITE_[A-Z]+)_.*/, '$1');
  return SENTENCES.get(code);
}

/** Whether the file system or the database engine found no room. */
export const isDiskFull = (error: unknown): boolean => diskFault(error) === NO_ROOM;
