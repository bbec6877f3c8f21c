import { statfsSync } from 'node:fs';

const NO_ROOM = 'There is no room left on the disk.';

/** About five times what the browser writes to its profile when it starts. */
const LEAST_ROOM_BYTES = 32 * 1024 ** 2;

export const DISK_FULL =
  'The disk that holds your class data is full. Make room on it, then start Orvane again. Nothing of your class data is lost.';

/** Whether the disk has too little space for a browser to start with its profile in this folder. */
export function isAlmostFull(folder: string): boolean {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize < LEAST_ROOM_BYTES;
}

/** The sentences for the teacher, by the error codes of the system and the database. */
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

/**
 * Returns a sentence for the teacher, or undefined if the error is not about a disk. The error's code is left out: it is for
 * the log.
 */
export function diskFault(error: unknown): string | undefined {
  if (!(error instanceof Error && 'code' in error)) return undefined;
  // Shortens the detailed codes of the database, such as SQLITE_IOERR_WRITE, to their first part.
  const code = String(error.code).replace(/^(SQLITE_[A-Z]+)_.*/, '$1');
  return SENTENCES.get(code);
}

/** Whether the file system or the database has reported that the disk is full. */
export const isDiskFull = (error: unknown): boolean => diskFault(error) === NO_ROOM;
