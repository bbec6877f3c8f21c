import type { BackupRunResult } from '#shared/backup/replies';
import { nowIso, todayIso } from '#shared/time';
import { forTheLog } from '../ipc/door';
import { backupFolder } from '../settings';
import { type BackupTrouble, requireBlobs, requireDb, requirePaths, requirePlatform, state } from '../state';
import { betweenCalls, breakOff, type Steps, toEnd } from '../steps';
import { tellMainWindow } from '../windows';
import { BackupFailed, createBackupInSteps } from './archive';
import { writeWhatWaits } from './ledger';
import { recordAndPrune } from './settle';
import { describeTrouble, keepTrouble, lastTrouble, troubleOf } from './trouble';
import { assertNotUnplugged, earlierOnesAway } from './unplugged';

/** The backup that is being made in the background, in steps between the window's calls. */
let underWay: Steps<BackupRunResult> | undefined;
let askedFor: Promise<BackupRunResult> | undefined;

/**
 * Callers that wait for a backup. All of them get the result of the next backup that is not interrupted, whoever started it.
 */
const waiting: ((end: () => BackupRunResult) => void)[] = [];
const nextAnswer = async () => (await new Promise<() => BackupRunResult>((tell) => waiting.push(tell)))();

/** The day and the folder of the last backup of this data, automatic or on demand. */
let lastMade: string | undefined;
const placeToday = (folder: string | null) => `${todayIso()} ${folder}`;

export const isBackedUpToday = (): boolean => lastMade === placeToday(backupFolder());

/** Makes a backup at the end of the program: without pauses, and in place of one that is still being made. */
export function runBackup(): BackupRunResult {
  interruptBackup();
  return toEnd(backUp());
}

/** Makes the automatic backup at launch and on each day, in the background while the teacher works. */
export function runBackupBetweenCalls(): Promise<BackupRunResult> {
  const answer = nextAnswer();
  if (!underWay) begin();
  return answer;
}

/**
 * Makes a backup on demand. It has to contain everything that is saved at this moment, so a backup that began earlier is
 * interrupted.
 */
export function backUpNow(): Promise<BackupRunResult> {
  breakOff(underWay);
  const answer = nextAnswer();
  askedFor = answer;
  begin();
  return answer;
}

/** Returns the backup that the teacher has asked for, if it is still being made. */
export const backupAskedFor = (): Promise<BackupRunResult> | undefined => askedFor;

/** Begins a backup in the background. If it is interrupted, begins again, unless another backup has taken its place. */
function begin(): void {
  const steps = backUp();
  underWay = steps;
  betweenCalls(steps, sameFiles()).then(
    () => underWay === steps && begin(),
    () => undefined,
  );
}

/**
 * Returns a function that returns false once the teacher has destroyed a file. The backup then begins again, because no new
 * archive may contain that file.
 */
function sameFiles(): () => boolean {
  const { blobs } = state;
  const destroyed = blobs?.destroyed;
  return () => blobs?.destroyed === destroyed;
}

/** Interrupts the backup in the background. Call this before the database is closed. */
export function interruptBackup(): void {
  breakOff(underWay);
  lastMade = undefined;
}

/**
 * Makes a backup and gives its result to all callers that wait. If it is interrupted, they go on waiting for the next one.
 */
function* backUp(): Steps<BackupRunResult> {
  let end: () => BackupRunResult;
  try {
    const made = yield* backUpOnce();
    end = () => made;
  } catch (error) {
    end = () => {
      throw error;
    };
  }
  underWay = undefined;
  askedFor = undefined;
  for (const tell of waiting.splice(0)) tell(end);
  return end();
}

/** Makes a backup, automatic or on demand. If something goes wrong, the teacher is told until a backup succeeds. */
function* backUpOnce(): Steps<BackupRunResult> {
  const folder = backupFolder();
  if (!folder) return { skipped: 'No backup folder is set yet.' };
  try {
    return yield* backUpTo(folder);
  } catch (error) {
    console.error(`[backup] failed: ${forTheLog(error)}`);
    const trouble = troubleOf(error);
    keepTrouble({ ...trouble, away: lastTrouble()?.away });
    tellMainWindow('backup:state-changed', { trouble: true });
    throw new BackupFailed(describeTrouble(trouble, requireDb(), requireBlobs()));
  }
}

function* backUpTo(folder: string): Steps<BackupRunResult> {
  const { config, masterKey, blobs } = state;
  if (!config || !masterKey) throw new Error('Orvane is not unlocked yet.');

  const { dataDir, dbPath, blobDir } = requirePaths();
  writeWhatWaits(dataDir);
  assertNotUnplugged(dataDir, folder);
  const away = earlierOnesAway(dataDir, folder);
  const { required, optional } = blobs?.blobIdsForBackup() ?? { required: [], optional: [] };
  const written = yield* createBackupInSteps({
    sourcePath: dbPath,
    blobDir,
    blobIds: required,
    optionalBlobIds: optional,
    destinationDir: folder,
    key: masterKey,
    slotB: config.slotB,
    appVersion: requirePlatform().app.version,
  });
  const { damagedBlobs: damaged, absentOptionalBlobs } = written;
  const { pruned, notOurs, recorded } = recordAndPrune(dataDir, folder, written);
  const trouble: BackupTrouble = {
    ...(damaged.length > 0 && { damaged }),
    ...(away.length > 0 && { away }),
    ...(!recorded && { unrecorded: true }),
  };
  keepTrouble(Object.keys(trouble).length > 0 ? trouble : null);
  lastMade = placeToday(folder);
  tellMainWindow('backup:state-changed', { lastBackupAt: nowIso(), filename: written.filename });
  return {
    published: written.filename,
    pruned,
    removedFilesNotCarried: absentOptionalBlobs.length,
    notOurs,
  };
}
