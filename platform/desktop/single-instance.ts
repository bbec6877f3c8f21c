import { existsSync, mkdirSync, rmSync, watch, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';

/** How often a copy tries that finds another one on its way out. The last backup of a full cabinet takes a while. */
const TRIES = 600;
const BETWEEN_TRIES_MS = 100;

export interface Instance {
  /** From here on another copy waits for the end of this one and then takes its place. */
  leave(): void;
}

/**
 * One copy of the program per folder. The lock is one that the kernel keeps for the database engine, so it ends with
 * the process, however that ends. A second copy wakes the first by writing a file that the first one watches, and
 * gets nothing here. Where that file is missing nobody listens any more.
 */
export function claimSingleInstance(folder: string, onSecondInstance: () => void): Instance | undefined {
  const place = join(folder, 'instance');
  mkdirSync(place, { recursive: true });
  const knock = join(place, 'knock');
  const lock = join(place, 'lock');

  for (let tries = TRIES; !takeLock(lock); tries -= 1) {
    const isHeard = existsSync(knock);
    if (isHeard) writeFileSync(knock, String(process.pid));
    if (isHeard || tries === 0) return undefined;
  }
  writeFileSync(knock, '');
  let last = -Infinity;
  const watcher = watch(knock, { persistent: false }, () => {
    // One knock arrives as several notices.
    if (performance.now() - last > 200) onSecondInstance();
    last = performance.now();
  });
  return {
    leave() {
      watcher.close();
      rmSync(knock, { force: true });
    },
  };
}

/** Keeps the locks from being collected, which would release them. */
const held = new Set<Database.Database>();

function takeLock(path: string): boolean {
  const lock = new Database(path, { timeout: BETWEEN_TRIES_MS });
  try {
    lock.exec('BEGIN EXCLUSIVE');
    held.add(lock);
    return true;
  } catch {
    lock.close();
    return false;
  }
}
