import { randomUUID } from 'node:crypto';
import {
  close,
  closeSync,
  existsSync,
  fstatSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readSync,
  renameSync,
  rmSync,
  writeSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { flush, type Steps, toEnd } from './steps';

/** Node refuses a single read, write or hash update of more than 2 GiB, and attachments can add up to that. */
const PIECE_BYTES = 1024 ** 3;

export function* inPieces(data: Uint8Array): Generator<Uint8Array> {
  for (let at = 0; at < data.length; at += PIECE_BYTES) yield data.subarray(at, at + PIECE_BYTES);
}

/** Writes a file that is given in parts, and flushes it to the disk before it returns. */
export function writeAndSync(path: string, parts: Iterable<Uint8Array>): void {
  toEnd(writeInSteps(path, parts));
}

/**
 * A large file is flushed each time that this much has been written. One flush at the end would hold up everything else that
 * is saved on the disk.
 */
const FLUSH_AT_ONCE = 32 * 1024 ** 2;

export function* writeInSteps(path: string, parts: Iterable<Uint8Array>, mode?: number): Steps<void> {
  const file = openSync(path, 'w', mode);
  let unflushed = 0;
  try {
    for (const part of parts) {
      if (unflushed >= FLUSH_AT_ONCE) {
        yield* flush(file);
        unflushed = 0;
      }
      unflushed += part.length;
      for (let done = 0; done < part.length; ) {
        done += writeSync(file, part, done, Math.min(part.length - done, PIECE_BYTES));
      }
      yield;
    }
    yield* flush(file);
  } finally {
    closeSync(file);
  }
}

/**
 * Replaces a small file: a reader finds either the old content or the new one, never a mixture. Only this account can read
 * the file, since papers and the key file are written with this function.
 */
export function writeFileAtomic(path: string, data: Uint8Array | string): void {
  const temporary = `${path}.${randomUUID()}.tmp`;
  try {
    toEnd(writeInSteps(temporary, [typeof data === 'string' ? Buffer.from(data) : data], 0o600));
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
  syncFolder(dirname(path));
}

/** Creates a folder and its parents one by one. With `recursive`, Node.js reports a write-protected disk as missing. */
export function makeFolder(path: string): void {
  if (existsSync(path)) return;
  makeFolder(dirname(path));
  mkdirSync(path);
}

/** Makes sure that a rename in this folder survives a power cut, if the drive can do that. */
export const syncFolder = (folder: string): void => toEnd(syncFolderInSteps(folder));

export function* syncFolderInSteps(folder: string): Steps<void> {
  try {
    const handle = openSync(folder, 'r');
    try {
      yield* flush(handle);
    } finally {
      closeSync(handle);
    }
  } catch {
    // Windows and some sticks cannot flush a folder. The rename itself is done either way.
  }
}

export function readWholeFile(path: string): Buffer {
  const file = openSync(path, 'r');
  try {
    const data = Buffer.allocUnsafe(fstatSync(file).size);
    return data.subarray(0, readInto(file, data, 0));
  } finally {
    closeSync(file);
  }
}

const READ_AT_ONCE = 1024 ** 2;

/**
 * Reads a part of a file, however large, in pieces. They all use the same memory, so each piece is valid only until the next
 * one is read. If the file is shorter than expected, the pieces just end.
 */
export function* readPieces(path: string, start = 0, length = Number.POSITIVE_INFINITY): Generator<Buffer> {
  const file = openSync(path, 'r');
  try {
    const end = Math.min(start + length, fstatSync(file).size);
    const piece = Buffer.allocUnsafe(Math.max(0, Math.min(READ_AT_ONCE, end - start)));
    for (let at = start; at < end; ) {
      const read = readInto(file, piece.subarray(0, end - at), at);
      if (read === 0) return;
      yield piece.subarray(0, read);
      at += read;
    }
  } finally {
    closeSync(file);
  }
}

/** Fills the buffer from this position in the file. Returns the number of bytes read: fewer at the end of the file. */
export function readInto(file: number, data: Uint8Array, position: number): number {
  let done = 0;
  while (done < data.length) {
    const length = Math.min(data.length - done, PIECE_BYTES);
    const read = readSync(file, data, done, length, position + done);
    if (read === 0) break;
    done += read;
  }
  return done;
}

/**
 * Deletes a file, or a folder with its content. If it is already gone, that is fine. If the system still has it open, tries
 * again, each time after a pause that is 50 ms longer.
 */
export function deleteRetrying(path: string, retries = 10): void {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (found?.isDirectory()) for (const name of readdirSync(path)) deleteRetrying(join(path, name), retries);
  const letGo = found && found.size > LARGE_BYTES ? holdOpen(path) : undefined;
  try {
    rmSync(path, { recursive: true, force: true, maxRetries: retries, retryDelay: 50 });
  } finally {
    letGo?.();
  }
}

const LARGE_BYTES = 32 * 1024 ** 2;

/**
 * Opens a large file before it is deleted, and returns a function that closes it. Deleting an open file only removes its
 * name. The space is freed when the file is closed, which can take a second and happens in the background.
 */
function holdOpen(path: string): (() => void) | undefined {
  try {
    const file = openSync(path, 'r');
    return () => close(file, () => {});
  } catch {
    // A file that cannot be opened may still be deleted.
    return undefined;
  }
}

/** Deletes what is not needed any more. If that fails, only warns in the log: the result of the work is not affected. */
export function tidyAway(path: string, tag = 'backup'): void {
  try {
    deleteRetrying(path);
  } catch (error) {
    console.warn(`[${tag}] a work folder could not be removed: ${(error as Error).message}`);
  }
}
