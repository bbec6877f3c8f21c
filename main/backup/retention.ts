import { formatKeepUntil } from '#shared/backup/dates';
import { addDays, daysBetween, toLocalIso } from '#shared/time';
import { weekStart } from '#shared/week';
import { deleteRetrying } from '../disk';
import type { ArchiveListing } from './archive';
import { archiveKey, type Ledger } from './ledger';

/**
 * Decides which archives stay: one for each of the last days, one for each of the weeks before them, and for every earlier
 * passphrase the newest archive that its recovery card opens.
 */

export const DAILY_BUCKETS = 7;
export const WEEKLY_BUCKETS = 4;
export const OLD_PASSPHRASE_KEEP_DAYS = DAILY_BUCKETS + WEEKLY_BUCKETS * 7;

export interface RetentionPlan {
  keep: ArchiveListing[];
  prune: ArchiveListing[];
}

export interface PruneOutcome {
  deleted: string[];
  refused: string[];
}

/** The archives that only earlier recovery cards open. */
export interface OldCardWorld {
  onHand: number;
  passphrases: number;
  keepUntil?: Date;
}

export function planRetention(
  archives: readonly ArchiveListing[],
  now: Date,
  justWritten?: string,
  currentSalt?: string,
): RetentionPlan {
  const newestFirst = archives.toSorted((a, b) => b.createdAt.getTime() - a.createdAt.getTime());
  // If an archive is dated in the future, the clock was wrong then, or is wrong now. Such an archive stays, and does not
  // count as the one of its day or week.
  const sorted = newestFirst.filter(({ createdAt }) => createdAt <= now);
  const days = newestPerBucket(sorted, DAILY_BUCKETS, (archive) => localDayKey(archive.createdAt));
  const weeksOfThoseDays = new Set(
    sorted
      .filter((archive) => days.has(localDayKey(archive.createdAt)))
      .map((archive) => isoWeekKey(archive.createdAt)),
  );
  const weeks = newestPerBucket(
    sorted.filter((archive) => !weeksOfThoseDays.has(isoWeekKey(archive.createdAt))),
    WEEKLY_BUCKETS,
    (archive) => isoWeekKey(archive.createdAt),
  );
  const kept = new Set([...days.values(), ...weeks.values()]);
  if (justWritten) kept.add(justWritten);
  if (currentSalt) {
    for (const filename of keptForTheirCard(sorted, currentSalt, now).keys()) kept.add(filename);
  }
  const prune = sorted.filter((archive) => !kept.has(archive.filename));
  return { keep: newestFirst.filter((archive) => !prune.includes(archive)), prune };
}

/**
 * Returns the file name of the newest archive of each bucket, such as a day or a week, for the `limit` newest buckets that
 * have one. `sorted` begins with the newest archive.
 */
function newestPerBucket(
  sorted: readonly ArchiveListing[],
  limit: number,
  keyOf: (archive: ArchiveListing) => string,
): Map<string, string> {
  const buckets = new Map<string, string>();
  for (const archive of sorted) {
    const key = keyOf(archive);
    if (buckets.size < limit && !buckets.has(key)) buckets.set(key, archive.filename);
  }
  return buckets;
}

export function localDayKey(instant: Date): string {
  return toLocalIso(instant).slice(0, 10);
}

/** An ISO week belongs to the year of its Thursday. */
export function isoWeekKey(instant: Date): string {
  const thursday = addDays(weekStart(localDayKey(instant)), 3);
  const year = thursday.slice(0, 4);
  const week = Math.floor(daysBetween(`${year}-01-01`, thursday) / 7) + 1;
  return `${year}-W${String(week).padStart(2, '0')}`;
}

/**
 * Returns the archives that are kept for earlier recovery cards, with the date until which each is kept. A card needs only
 * one archive, so this is the newest of each earlier passphrase.
 */
export function keptForTheirCard(
  archives: readonly ArchiveListing[],
  currentSalt: string,
  now: Date,
): Map<string, Date> {
  const newest = new Map<string, ArchiveListing>();
  for (const archive of withEarlierPassphrase(archives, currentSalt)) {
    const other = newest.get(archive.slotBSalt);
    if (!other || archive.createdAt > other.createdAt) newest.set(archive.slotBSalt, archive);
  }
  return new Map(
    [...newest.values()]
      .map((archive) => [archive.filename, oldPassphraseHorizon(archive.createdAt)] as const)
      .filter(([, horizon]) => now <= horizon),
  );
}

/**
 * Returns until when an archive is kept for its recovery card. This is the end of a local day, so that the teacher is never
 * told to discard a card on a day when its archive still exists.
 */
export function oldPassphraseHorizon(createdAt: Date): Date {
  const horizon = new Date(createdAt.getTime() + OLD_PASSPHRASE_KEEP_DAYS * 24 * 60 * 60 * 1000);
  horizon.setHours(23, 59, 59, 999);
  return horizon;
}

/** Leaves out an archive whose manifest cannot be read: its passphrase is unknown. */
function withEarlierPassphrase(archives: readonly ArchiveListing[], currentSalt: string) {
  return archives.filter(
    (archive): archive is ArchiveListing & { slotBSalt: string } =>
      archive.slotBSalt !== undefined && archive.slotBSalt !== currentSalt,
  );
}

/**
 * Only this function deletes archives, and never one that is missing in `ledger`: this installation did not write that one.
 * If the system refuses to delete an archive, the others are still deleted, and the next run tries again.
 */
export function pruneArchives(plan: RetentionPlan, ledger: Ledger): PruneOutcome {
  const outcome: PruneOutcome = { deleted: [], refused: [] };
  for (const { path, filename } of plan.prune) {
    if (!ledger.has(archiveKey(path))) {
      outcome.refused.push(filename);
      continue;
    }
    try {
      deleteRetrying(path, 5);
      outcome.deleted.push(filename);
    } catch (error) {
      console.warn(`[backup] could not remove ${filename}: ${(error as Error).message}`);
    }
  }
  return outcome;
}

export function oldPassphraseWorld(archives: readonly ArchiveListing[], currentSalt: string): OldCardWorld {
  const earlier = withEarlierPassphrase(archives, currentSalt);
  if (earlier.length === 0) return { onHand: 0, passphrases: 0 };
  const newest = earlier.reduce((a, b) => (b.createdAt > a.createdAt ? b : a));
  return {
    onHand: earlier.length,
    passphrases: new Set(earlier.map((archive) => archive.slotBSalt)).size,
    keepUntil: oldPassphraseHorizon(newest.createdAt),
  };
}

/**
 * Tells the teacher how many backups the old card opens, and until when to keep it. Never tells her to discard the card now.
 */
export function oldCardGuidance(
  { onHand, passphrases, keepUntil }: OldCardWorld,
  newOneOpensAll = true,
): string {
  if (onHand === 0 || !keepUntil) {
    const nothing =
      'No backups from before this change remain on hand, so the old recovery card has nothing left to open.';
    return newOneOpensAll ? `${nothing} Every backup in the folder opens with the new passphrase.` : nothing;
  }
  const one = onHand === 1;
  const count = one ? '1 backup' : `${onHand} backups`;
  const date = formatKeepUntil(keepUntil);
  if (passphrases > 1)
    return `${count} from before this change are on hand, and they open only with earlier passphrases — ${passphrases} different ones. Keep each earlier recovery card until the date beside its backup on the Backups list; the latest of those is ${date}. Orvane will not remove the newest backup of any earlier passphrase before its date, whatever the daily rule says.`;
  return `${count} from before this change ${one ? 'is on hand and opens' : 'are on hand and open'} only with the OLD passphrase — keep the old recovery card until ${date}. Orvane will not remove ${one ? 'it' : 'the newest of them'} before then, whatever the daily rule says.`;
}
