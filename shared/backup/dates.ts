import { longDateWithWeekday } from '../text/dates';
import type { BackupListView } from './replies';

/** Until when a backup is kept: "Tuesday, October 20, 2026". */
export const formatKeepUntil = (instant: Date): string => longDateWithWeekday(instant);

/** When the newest archive in the backup folder was made, if there is one. */
export function newestArchiveAt(list: Pick<BackupListView, 'archives'>): string | undefined {
  return list.archives
    .map((archive) => archive.createdAt)
    .sort()
    .at(-1);
}
