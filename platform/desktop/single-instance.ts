import { existsSync, type FSWatcher, mkdirSync, rmSync, truncateSync, watch, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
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
  const knock = join(folder, 'instance', 'knock');
  const lock = join(folder, 'instance', 'lock');

  for (let tries = TRIES; !takeLock(lock); tries -= 1) {
    const isHeard = existsSync(knock);
    if (isHeard) writeFileSync(knock, String(process.pid));
    if (isHeard || tries === 0) {
      console.log('Orvane is already open, perhaps behind another window.');
      return undefined;
    }
  }
  console.log(
    'Keep this terminal open: closing it closes Orvane at once. Tomorrow the same command, “npm start”, starts it again.',
  );
  const watcher = hearKnocks(knock, onSecondInstance);
  return {
    leave() {
      watcher?.close();
      rmSync(knock, { force: true });
    },
  };
}

function hearKnocks(knock: string, onKnock: () => void): FSWatcher | undefined {
  let last = -Infinity;
  try {
    writeFileSync(knock, '');
    return watch(knock, { persistent: false }, () => {
      // One knock arrives as several notices.
      if (performance.now() - last > 200) onKnock();
      last = performance.now();
    });
  } catch (error) {
    console.error('[startup] a second copy will not be heard:', error);
    return undefined;
  }
}

/** Keeps the locks from being collected, which would release them. */
const held = new Set<Database.Database>();

/** False only while another copy has it. Where no lock can be kept, as on a full disk, nobody else keeps one either. */
function takeLock(path: string): boolean {
  let lock: Database.Database | undefined;
  try {
    mkdirSync(dirname(path), { recursive: true });
    lock = new Database(path, { timeout: BETWEEN_TRIES_MS });
    // A journal on the disk would need room there.
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE');
    held.add(lock);
    return true;
  } catch (error) {
    lock?.close();
    const { code = '' } = error as { code?: string };
    if (code.startsWith('SQLITE_BUSY')) return false;
    if (code === 'SQLITE_NOTADB' || code.startsWith('SQLITE_CORRUPT')) {
      // Damaged by a power cut. Deleted and made anew, it would let in two copies that start together.
      truncateSync(path);
      return takeLock(path);
    }
    console.error('[startup] there is no lock against a second copy:', error);
    return true;
  }
}
