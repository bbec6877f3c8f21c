import { createHash, randomUUID } from 'node:crypto';
import { chmodSync, mkdirSync, statfsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { tidyAway, writeInSteps } from '../disk';
import type { Steps } from '../steps';

/**
 * Returns a folder that the desktop keeps in memory while the teacher is logged in, or undefined if there is none. Each data
 * folder has one of its own.
 */
export function folderInMemory(dataDir: string): string | undefined {
  const session = process.env.XDG_RUNTIME_DIR;
  const ofDataDir = createHash('sha256').update(dataDir).digest('hex').slice(0, 16);
  return session && join(session, `orvane-${ofDataDir}`);
}

/**
 * Makes the decrypted copies that outside viewers open. They are kept in memory, so that nobody finds them on the disk of a
 * laptop that was stolen while it slept, or later in the free space of the disk. They go to the disk only if there is no
 * folder in memory, or no room in it.
 */
export class ViewingCopies {
  readonly folders: readonly string[];
  private readonly made = new Map<string, string[]>();

  constructor(
    private readonly onDisk: string,
    private readonly inMemory?: string,
  ) {
    this.folders = inMemory ? [inMemory, onDisk] : [onDisk];
  }

  /** The copy needs the extension, because the computer chooses the viewer by it. */
  *make(blobId: string, extension: string, data: readonly Uint8Array[]): Steps<string> {
    const name = `${randomUUID()}${extension}`;
    if (this.inMemory) {
      try {
        return yield* this.write(blobId, join(this.inMemory, name), data);
      } catch (error) {
        console.warn(`[blobs] no place in memory for a file that is opened: ${(error as Error).message}`);
      }
    }
    return yield* this.write(blobId, join(this.onDisk, name), data);
  }

  private *write(blobId: string, path: string, data: readonly Uint8Array[]): Steps<string> {
    const folder = dirname(path);
    this.made.set(blobId, [...this.of(blobId), path]);
    try {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      if (folder === this.inMemory)
        assertRoom(
          folder,
          data.reduce((sum, { length }) => sum + length, 0),
        );
      yield* writeInSteps(path, data);
      // The copy is read-only, because it is deleted at quit. So a viewer asks for another place to save changes, and no
      // work is lost.
      chmodSync(path, 0o400);
      return path;
    } catch (error) {
      tidyAway(path, 'blobs');
      throw error;
    }
  }

  /** Returns the copies of a file that were made since the program started. */
  of(blobId: string): readonly string[] {
    return this.made.get(blobId) ?? [];
  }

  /** Never throws: a copy that a viewer holds open must not stop the program from starting or ending. */
  wipe(): void {
    for (const folder of this.folders) tidyAway(folder, 'blobs');
  }
}

/** The whole desktop session needs this memory, so a copy may take only half of what is free. */
function assertRoom(folder: string, bytes: number): void {
  const { bavail, bsize } = statfsSync(folder);
  if (bytes > (bavail * bsize) / 2) throw new Error('it is too full');
}
