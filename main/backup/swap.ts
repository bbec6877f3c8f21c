import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import { deleteRetrying, syncFolder, tidyAway, writeFileAtomic } from '../disk';
import { type KeyConfig, writeConfig } from '../keys';
import { type AppPaths, buildAppPaths } from '../paths';
import { requirePaths } from '../state';

/**
 * Replaces the live data with the staged data, and moves the old data to a safety copy. This takes several renames, which no
 * file system does as one. So a note is written before the first. If the program is stopped in the middle, its next start
 * finds the note and finishes the move before it opens anything.
 */

/**
 * The key file is replaced only if the restored data has another key. The old key file then moves to the safety copy,
 * because nothing else opens the old data.
 */
const PARTS = ['dbPath', 'blobDir', 'configPath'] as const;

export interface SafeCommit {
  /**
   * The key file for the restored data, if this computer does not have that key yet. It replaces the old key file together
   * with the data.
   */
  newConfig?: KeyConfig;
  now?: Date;
}

export function stagingDirOf({ dataDir }: AppPaths): string {
  return join(dataDir, 'restore-staging');
}

/** The folder where the database of an archive is unpacked and checked. */
export function probeDirOf({ dataDir }: Pick<AppPaths, 'dataDir'>): string {
  return join(dataDir, 'restore-probe');
}

/** The staging folder has the same layout as the data folder. */
export function stagedPaths(paths: AppPaths): AppPaths {
  return buildAppPaths(stagingDirOf(paths));
}

function safetyCopiesDir({ dataDir }: AppPaths): string {
  return join(dataDir, 'safety-copies');
}

function notePath(paths: AppPaths): string {
  return join(stagingDirOf(paths), 'commit.json');
}

/** Returns the folder of the safety copy, or null if there was no live data. */
export function commitRestore(
  paths: AppPaths,
  { newConfig, now = new Date() }: SafeCommit = {},
): string | null {
  if (newConfig) writeConfig(stagedPaths(paths).configPath, newConfig);
  const safetyCopy = hasLiveData(paths) ? newSafetyCopy(paths, now) : null;
  writeFileAtomic(notePath(paths), JSON.stringify({ safetyCopy: safetyCopy && basename(safetyCopy) }));

  const done: Move[] = [];
  try {
    swap(paths, safetyCopy, done);
  } catch (error) {
    // If `undo` fails as well, the note is still there. Then the next start finishes the move.
    undo(done);
    deleteRetrying(notePath(paths));
    tidyAway(stagingDirOf(paths));
    throw error;
  }
  tidyAway(stagingDirOf(paths));
  return safetyCopy;
}

/**
 * Called at every start, before the key file is read. If a restore was stopped before it moved anything, deletes its files:
 * they can be as large as all attachments.
 */
export function finishInterruptedRestore(paths: AppPaths = requirePaths()): void {
  tidyAway(probeDirOf(paths));
  if (!existsSync(notePath(paths))) {
    tidyAway(stagingDirOf(paths));
    return;
  }
  const { safetyCopy } = JSON.parse(readFileSync(notePath(paths), 'utf8'));
  console.warn('[backup] finishing a restore that was interrupted');
  swap(paths, safetyCopy && join(safetyCopiesDir(paths), safetyCopy), []);
  tidyAway(stagingDirOf(paths));
}

/** Moves data that no key on this computer opens to a safety copy, before a new installation takes its place. */
export function moveLiveDataAside(paths: AppPaths = requirePaths()): void {
  if (!hasLiveData(paths)) return;
  const safetyCopy = newSafetyCopy(paths, new Date());
  for (const part of PARTS) setAside(part, paths, safetyCopy, []);
}

interface Move {
  from: string;
  to: string;
}

/** Also continues a move that was stopped: a part that is no longer in the staging folder is in place already. */
function swap(paths: AppPaths, safetyCopy: string | null, done: Move[]): void {
  const staged = stagedPaths(paths);
  for (const part of PARTS) {
    if (!existsSync(staged[part])) continue;
    if (safetyCopy) setAside(part, paths, safetyCopy, done);
    move(staged[part], paths[part], done);
  }
  syncFolder(paths.dataDir);
}

/** Moves the side files of the database as well. Otherwise SQLite would write their content into the new database. */
function setAside(part: (typeof PARTS)[number], paths: AppPaths, safetyCopy: string, done: Move[]): void {
  mkdirSync(safetyCopy, { recursive: true, mode: 0o700 });
  const to = buildAppPaths(safetyCopy)[part];
  for (const suffix of part === 'dbPath' ? ['', '-wal', '-shm'] : [''])
    move(paths[part] + suffix, to + suffix, done);
}

function move(from: string, to: string, done: Move[]): void {
  if (!existsSync(from)) return;
  renameSync(from, to);
  done.push({ from, to });
}

function undo(done: Move[]): void {
  for (const { from, to } of done.reverse()) {
    if (existsSync(to) && !existsSync(from)) renameSync(to, from);
  }
}

export function hasLiveData({ dbPath, blobDir }: AppPaths): boolean {
  return existsSync(dbPath) || existsSync(blobDir);
}

/** Returns a folder that does not exist yet, even for two restores within one second. So no earlier copy is overwritten. */
function newSafetyCopy(paths: AppPaths, now: Date): string {
  const stamp = now.toISOString().slice(0, 19).replace(/[T:]/g, '');
  const first = join(safetyCopiesDir(paths), `before-restore-${stamp}Z`);
  let folder = first;
  for (let copy = 2; existsSync(folder); copy += 1) folder = `${first}-${copy}`;
  return folder;
}
