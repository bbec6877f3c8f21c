import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import { deleteRetrying, syncFolder, tidyAway, writeFileAtomic } from '../disk';
import { type KeyConfig, writeConfig } from '../keys';
import { type AppPaths, buildAppPaths } from '../paths';
import { requirePaths } from '../state';

/**
 * Puts staged data in the place of the live data, which goes to a safety copy. That takes several renames and
 * no file system does them as one, so a note is written before the first: a program that was stopped in the
 * middle finishes the move at its next start, before anything is opened.
 */

/** The key file is staged only when it changes. The old one goes with the old data: nothing else opens it. */
const PARTS = ['dbPath', 'blobDir', 'configPath'] as const;

export interface SafeCommit {
  /** Only for data whose key this computer does not have yet. It comes into force together with the data. */
  newConfig?: KeyConfig;
  now?: Date;
}

export function stagingDirOf({ dataDir }: AppPaths): string {
  return join(dataDir, 'restore-staging');
}

/** Where the data of an archive is tried out. */
export function probeDirOf({ dataDir }: Pick<AppPaths, 'dataDir'>): string {
  return join(dataDir, 'restore-probe');
}

/** The staged data lies as the live data will. */
export function stagedPaths(paths: AppPaths): AppPaths {
  return buildAppPaths(stagingDirOf(paths));
}

function safetyCopiesDir({ dataDir }: AppPaths): string {
  return join(dataDir, 'safety-copies');
}

function notePath(paths: AppPaths): string {
  return join(stagingDirOf(paths), 'commit.json');
}

/** Answers where the data that was here went, or null when there was none. */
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
    // Should even this fail, the note is still there, and the move is finished instead.
    undo(done);
    deleteRetrying(notePath(paths));
    tidyAway(stagingDirOf(paths));
    throw error;
  }
  tidyAway(stagingDirOf(paths));
  return safetyCopy;
}

/**
 * Called at every start, before the key file is read. Mostly there is nothing to do. What was killed before it moved
 * anything leaves a copy as large as all attachments.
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

/** Sets data aside that no key on this computer opens, before a new installation begins in its place. */
export function moveLiveDataAside(paths: AppPaths = requirePaths()): void {
  if (!hasLiveData(paths)) return;
  const safetyCopy = newSafetyCopy(paths, new Date());
  for (const part of PARTS) setAside(part, paths, safetyCopy, []);
}

interface Move {
  from: string;
  to: string;
}

/** Does what is still to be done, wherever an earlier run stopped: what left the staging folder is in place already. */
function swap(paths: AppPaths, safetyCopy: string | null, done: Move[]): void {
  const staged = stagedPaths(paths);
  for (const part of PARTS) {
    if (!existsSync(staged[part])) continue;
    if (safetyCopy) setAside(part, paths, safetyCopy, done);
    move(staged[part], paths[part], done);
  }
  syncFolder(paths.dataDir);
}

/** The side files go with the database: what they hold would be written into the one that takes its place. */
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

/** A folder of its own, even for two restores within one second: an earlier copy is never written over. */
function newSafetyCopy(paths: AppPaths, now: Date): string {
  const stamp = now.toISOString().slice(0, 19).replace(/[T:]/g, '');
  const first = join(safetyCopiesDir(paths), `before-restore-${stamp}Z`);
  let folder = first;
  for (let copy = 2; existsSync(folder); copy += 1) folder = `${first}-${copy}`;
  return folder;
}
