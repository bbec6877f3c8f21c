import { existsSync, readFileSync } from 'node:fs';
import { join, posix, win32 } from 'node:path';
import { deleteRetrying, writeFileAtomic } from '../disk';
import type { ArchiveListing } from './archive';

/**
 * Records which archives this installation wrote. Only those are ever deleted. The record is a file and not in the database,
 * because every archive contains the database: after a restore, a computer would take another computer's archives for its
 * own.
 */

export const LEDGER_FILENAME = 'backups-written.json';
/**
 * Lists the archives of this installation that are kept for good, because the teacher was told that she can go back to them.
 * Earlier versions removed these from the ledger, so some are only in this list.
 */
const KEPT_FILENAME = 'backups-kept.json';
export const LEDGER_VERSION = 1;

export type Ledger = ReadonlySet<string>;

export function ledgerPath(dataDir: string, filename = LEDGER_FILENAME): string {
  return join(dataDir, filename);
}

/**
 * Identifies an archive by its path. The name is not enough: a copy in another folder has the same name, and was not written
 * by Orvane.
 */
export function archiveKey(path: string, platform: string = process.platform): string {
  return platform === 'win32' ? win32.resolve(path).toLowerCase() : posix.resolve(path);
}

/**
 * Lists that could not be written, such as on a full disk, by the path of their file. They count instead of the file until
 * it can be written.
 */
const unwritten = new Map<string, Ledger>();

/**
 * Returns an empty ledger if the file cannot be read. Then no archive counts as written by this installation, so none is
 * deleted.
 */
export const readLedger = (dataDir: string): Ledger => readList(ledgerPath(dataDir)) ?? new Set();

/**
 * If the list of kept archives cannot be read, any archive may have been on it. So all archives so far are kept, and the
 * list is written anew. Only later archives can be deleted then.
 */
function readKept(dataDir: string): Ledger {
  const path = ledgerPath(dataDir, KEPT_FILENAME);
  const kept = readList(path);
  if (kept || !existsSync(path)) return kept ?? new Set();
  const all = readLedger(dataDir);
  writeLedger(dataDir, all, KEPT_FILENAME);
  return all;
}

function readList(path: string): Ledger | undefined {
  const remembered = unwritten.get(path);
  if (remembered) return remembered;
  try {
    const { v, paths } = JSON.parse(readFileSync(path, 'utf8'));
    if (v !== LEDGER_VERSION || !Array.isArray(paths)) return undefined;
    return new Set(
      paths.filter((path) => typeof path === 'string' && path !== '').map((path) => archiveKey(path)),
    );
  } catch {
    return undefined;
  }
}

/** Returns false if the list could not be written to the disk. Until the program ends, the new list counts in any case. */
export function writeLedger(dataDir: string, ledger: Ledger, filename?: string): boolean {
  const path = ledgerPath(dataDir, filename);
  const content = { v: LEDGER_VERSION, paths: [...ledger].sort() };
  try {
    writeFileAtomic(path, JSON.stringify(content, null, 2));
    unwritten.delete(path);
    return true;
  } catch (error) {
    console.warn(`[backup] the record of the backups could not be written: ${(error as Error).message}`);
    unwritten.set(path, ledger);
    return false;
  }
}

/** Tries again to write the lists that the disk did not take. */
export function writeWhatWaits(dataDir: string): void {
  for (const filename of [KEPT_FILENAME, LEDGER_FILENAME]) {
    const ledger = unwritten.get(ledgerPath(dataDir, filename));
    if (ledger) writeLedger(dataDir, ledger, filename);
  }
}

/**
 * Returns every archive that this installation wrote into the folder and has not deleted, whether it is still there or not.
 */
export function writtenInto(dataDir: string, folder: string): string[] {
  const ours = new Set([...readLedger(dataDir), ...readKept(dataDir)]);
  return [...ours].filter((path) => posix.dirname(path) === archiveKey(folder));
}

/** Returns the archives that may be deleted: all that this installation wrote, except those that are kept for good. */
export const readThinned = (dataDir: string): Ledger =>
  withoutRemoved(readLedger(dataDir), [...readKept(dataDir)]);

/**
 * Protects an archive that the teacher was told she can go back to. An archive of another computer needs no protection: it
 * is never deleted.
 */
export function keepForGood(dataDir: string, path: string): void {
  if (!readLedger(dataDir).has(archiveKey(path))) return;
  writeLedger(dataDir, recordWritten(readKept(dataDir), path), KEPT_FILENAME);
}

/**
 * Makes a new installation forget all earlier archives, so that it never deletes them. They may be all that is left of the
 * old data.
 */
export function disownAll(dataDir: string): void {
  for (const path of [ledgerPath(dataDir), ledgerPath(dataDir, KEPT_FILENAME)]) {
    deleteRetrying(path);
    unwritten.delete(path);
  }
}

export function recordWritten(ledger: Ledger, path: string, platform?: string): Ledger {
  return new Set([...ledger, archiveKey(path, platform)]);
}

export function partitionByProvenance(
  archives: readonly ArchiveListing[],
  ledger: Ledger,
  platform?: string,
): { ours: ArchiveListing[]; notOurs: ArchiveListing[] } {
  const isOurs = (archive: ArchiveListing) => ledger.has(archiveKey(archive.path, platform));
  return { ours: archives.filter(isOurs), notOurs: archives.filter((archive) => !isOurs(archive)) };
}

/**
 * Returns the ledger without the given archives, such as those that Orvane has deleted. An archive that has only disappeared
 * keeps its entry: it may be on a stick that comes back, and an entry too many does no harm.
 */
export function withoutRemoved(ledger: Ledger, removed: readonly string[]): Ledger {
  const keys = new Set(removed.map((path) => archiveKey(path)));
  return new Set([...ledger].filter((key) => !keys.has(key)));
}
