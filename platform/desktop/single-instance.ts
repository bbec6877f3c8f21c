import { mkdirSync, watch, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';

/**
 * One copy of the program per folder. The lock is one that the kernel keeps for the database engine, so it ends with
 * the process, however that ends. A second copy wakes the first by writing a file that the first one watches.
 */
export function claimSingleInstance(folder: string, onSecondInstance: () => void): boolean {
  const place = join(folder, 'instance');
  mkdirSync(place, { recursive: true });
  const knock = join(place, 'knock');
  const lock = new Database(join(place, 'lock'), { timeout: 0 });
  try {
    lock.exec('BEGIN EXCLUSIVE');
  } catch {
    lock.close();
    writeFileSync(knock, String(process.pid));
    return false;
  }
  writeFileSync(knock, '');
  let last = 0;
  watch(knock, { persistent: false }, () => {
    // One knock arrives as several notices.
    if (performance.now() - last > 200) onSecondInstance();
    last = performance.now();
  });
  held.add(lock);
  return true;
}

/** Keeps the locks from being collected, which would release them. */
const held = new Set<Database.Database>();
