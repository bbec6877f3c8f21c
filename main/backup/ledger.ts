import { existsSync, readFileSync } from 'node:fs';
import { join, posix, win32 } from 'node:path';
import { writeFileAtomic } from '../disk';
import { type ArchiveListing, BackupFailed } from './archive';

/**
 * Which archives this installation wrote. Only those are ever deleted. The list is a file of its own, because
 * the database travels inside every archive and would tell a restored computer that it wrote another one's.
 */

export const LEDGER_FILENAME = 'backups-written.json';
/** Ours as well, but promised to the teacher: no longer in the ledger, so that nothing removes them. */
export const KEPT_FILENAME = 'backups-kept.json';
export const LEDGER_VERSION = 1;

export type Ledger = ReadonlySet<string>;

export function ledgerPath(dataDir: string, filename = LEDGER_FILENAME): string {
  return join(dataDir, filename);
}

/** The path and not the name: a copy elsewhere has the same name and is not ours. */
export function archiveKey(path: string, platform: string = process.platform): string {
  return platform === 'win32' ? win32.resolve(path).toLowerCase() : posix.resolve(path);
}

/** A ledger that cannot be read proves nothing is ours, so nothing is deleted. */
export function readLedger(dataDir: string, filename?: string): Ledger {
  try {
    const { v, paths } = JSON.parse(readFileSync(ledgerPath(dataDir, filename), 'utf8'));
    if (v !== LEDGER_VERSION || !Array.isArray(paths)) return new Set();
    return new Set(
      paths.filter((path) => typeof path === 'string' && path !== '').map((path) => archiveKey(path)),
    );
  } catch {
    return new Set();
  }
}

export function writeLedger(dataDir: string, ledger: Ledger, filename?: string): void {
  const content = { v: LEDGER_VERSION, paths: [...ledger].sort() };
  writeFileAtomic(ledgerPath(dataDir, filename), JSON.stringify(content, null, 2));
}

/** A stick that is not plugged in would come back as a new folder of the same name on the computer’s own disk. */
export function assertNotUnplugged(dataDir: string, folder: string): void {
  const ours = [...readLedger(dataDir), ...readLedger(dataDir, KEPT_FILENAME)];
  const heldOurs = ours.some((path) => posix.dirname(path) === archiveKey(folder));
  if (heldOurs && !existsSync(folder))
    throw new BackupFailed(
      `Your backup folder (${folder}) is not there. If it is on a stick or another disk, plug that in and back up again. Otherwise choose a new folder on the Backups screen.`,
    );
}

/** For an archive that she was told she can go back to. Another computer's stays in any case. */
export function keepForGood(dataDir: string, path: string): void {
  const ledger = readLedger(dataDir);
  const key = archiveKey(path);
  if (!ledger.has(key)) return;
  try {
    writeLedger(dataDir, recordWritten(readLedger(dataDir, KEPT_FILENAME), path), KEPT_FILENAME);
    writeLedger(dataDir, new Set([...ledger].filter((other) => other !== key)));
  } catch (error) {
    console.warn(`[backup] a backup could not be marked as kept: ${(error as Error).message}`);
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

/** Forgets what is gone from this folder. Of a folder that was not looked at, nothing is known. */
export function reconcileLedger(
  ledger: Ledger,
  folder: string,
  present: readonly string[],
  platform?: string,
): Ledger {
  const { dirname } = platform === 'win32' ? win32 : posix;
  const folderKey = archiveKey(folder, platform);
  const presentKeys = new Set(present.map((path) => archiveKey(path, platform)));
  return new Set([...ledger].filter((key) => dirname(key) !== folderKey || presentKeys.has(key)));
}
