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
  // A backup with a date in the future does not count: the clock was wrong when it was made. If all backups have one, the
  // clock is wrong now, and the newest backup counts.
  return times.findLast((time) => time <= now.toISOString()) ?? times.at(-1);
}
