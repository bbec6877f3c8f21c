import { createHash, randomUUID } from 'node:crypto';
import { chmodSync, mkdirSync, statfsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { tidyAway, writeInSteps } from '../disk';
import type { Steps } from '../steps';

/** The desktop's folder in memory for as long as she is logged in, if it has one. Each data folder has a place there. */
export function folderInMemory(dataDir: string): string | undefined {
  const session = process.env.XDG_RUNTIME_DIR;
  const ofDataDir = createHash('sha256').update(dataDir).digest('hex').slice(0, 16);
  return session && join(session, `orvane-${ofDataDir}`);
}

/**
 * The decrypted copies that outside viewers are given. They lie in memory, so that neither a laptop that is stolen
 * asleep nor the free space of its disk shows them; on the disk only when the memory has no room.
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

  /** The extension picks the viewer. */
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
      // It is wiped at quit. A viewer that cannot save into it asks for another place, and no work is lost.
      chmodSync(path, 0o400);
      return path;
    } catch (error) {
      tidyAway(path, 'blobs');
      throw error;
    }
  }

  /** Those made since the program started. */
  of(blobId: string): readonly string[] {
    return this.made.get(blobId) ?? [];
  }

  /** What a viewer still holds open must stop neither a launch nor the end. */
  wipe(): void {
    for (const folder of this.folders) tidyAway(folder, 'blobs');
  }
}

/** The whole desktop session lives in that memory, and keeps half of what is left. */
function assertRoom(folder: string, bytes: number): void {
  const { bavail, bsize } = statfsSync(folder);
  if (bytes > (bavail * bsize) / 2) throw new Error('it is too full');
}
