import { longDateWithWeekday } from '../text/dates';
import type { BackupListView } from './replies';

/** Formats the date until which a backup is kept, such as "Tuesday, October 20, 2026". */
export const formatKeepUntil = (instant: Date): string => longDateWithWeekday(instant);

/** Returns when the newest archive in the backup folder was made, or undefined if there is none. */
export function newestArchiveAt(
  list: Pick<BackupListView, 'archives'>,
  now = new Date(),
): string | undefined {
  const times = list.archives.map((archive) => archive.createdAt).sort();
  // If a backup is dated in the future, the clock was wrong then, so it does not count. If all are, the clock is wrong now.
  return times.findLast((time) => time <= now.toISOString()) ?? times.at(-1);
}
