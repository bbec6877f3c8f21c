import { existsSync, readFileSync } from 'node:fs';
import { join, posix, win32 } from 'node:path';
import { deleteRetrying, writeFileAtomic } from '../disk';
import type { ArchiveListing } from './archive';

/**
 * Which archives this installation wrote. Only those are ever deleted. The list is a file of its own, because
 * the database travels inside every archive and would tell a restored computer that it wrote another one's.
 */

export const LEDGER_FILENAME = 'backups-written.json';
/** Those of ours that were promised to the teacher. Older ones stand in this list alone. */
const KEPT_FILENAME = 'backups-kept.json';
export const LEDGER_VERSION = 1;

export type Ledger = ReadonlySet<string>;

export function ledgerPath(dataDir: string, filename = LEDGER_FILENAME): string {
  return join(dataDir, filename);
}

/** The path and not the name: a copy elsewhere has the same name and is not ours. */
export function archiveKey(path: string, platform: string = process.platform): string {
  return platform === 'win32' ? win32.resolve(path).toLowerCase() : posix.resolve(path);
}

/** What a full disk would not take, by its path. It counts as long as the program runs, and until the disk takes it. */
const unwritten = new Map<string, Ledger>();

/** A ledger that cannot be read proves nothing is ours, so nothing is deleted. */
export const readLedger = (dataDir: string): Ledger => readList(ledgerPath(dataDir)) ?? new Set();

/** A list that cannot be read may have named every archive there is. It is written anew, so that later ones can go. */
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

/** Answers whether it is on the disk by now. It counts in any case. */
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

/** Tries again what the disk would not take. */
export function writeWhatWaits(dataDir: string): void {
  for (const filename of [KEPT_FILENAME, LEDGER_FILENAME]) {
    const ledger = unwritten.get(ledgerPath(dataDir, filename));
    if (ledger) writeLedger(dataDir, ledger, filename);
  }
}

/** Every archive that this installation wrote into a folder and did not remove. */
export function writtenInto(dataDir: string, folder: string): string[] {
  const ours = new Set([...readLedger(dataDir), ...readKept(dataDir)]);
  return [...ours].filter((path) => posix.dirname(path) === archiveKey(folder));
}

/** What may be thinned: all that this installation wrote, but for what it promised. */
export const readThinned = (dataDir: string): Ledger =>
  withoutRemoved(readLedger(dataDir), [...readKept(dataDir)]);

/** For an archive that she was told she can go back to. Another computer's stays in any case. */
export function keepForGood(dataDir: string, path: string): void {
  if (!readLedger(dataDir).has(archiveKey(path))) return;
  writeLedger(dataDir, recordWritten(readKept(dataDir), path), KEPT_FILENAME);
}

/** For a new installation: what stands in the backup folder may be all that is left of the old one's data. */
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

/** What else is gone may be on a stick that comes back, and a line too many does no harm. */
export function withoutRemoved(ledger: Ledger, removed: readonly string[]): Ledger {
  const keys = new Set(removed.map((path) => archiveKey(path)));
  return new Set([...ledger].filter((key) => !keys.has(key)));
}
