import { longDateWithWeekday } from '../text/dates';
import type { BackupListView } from './replies';

/** Until when a backup is kept: "Tuesday, October 20, 2026". */
export const formatKeepUntil = (instant: Date): string => longDateWithWeekday(instant);

/** When the newest archive in the backup folder was made, if there is one. */
export function newestArchiveAt(
  list: Pick<BackupListView, 'archives'>,
  now = new Date(),
): string | undefined {
  const times = list.archives.map((archive) => archive.createdAt).sort();
  // One dated later than now is from a day with a wrong clock, unless the clock is wrong today.
  return times.findLast((time) => time <= now.toISOString()) ?? times.at(-1);
}
