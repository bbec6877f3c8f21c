import type { BackupListView } from './replies';

/** "Tuesday, October 20, 2026", as the teacher's own computer writes it. */
export function formatKeepUntil(instant: Date): string {
  return instant.toLocaleDateString(undefined, {
    weekday: 'long',
    year: 'numeric',
    month: 'long',
    day: 'numeric',
  });
}

/** When the newest archive in the backup folder was made, if there is one. */
export function newestArchiveAt(list: Pick<BackupListView, 'archives'>): string | undefined {
  return list.archives
    .map((archive) => archive.createdAt)
    .sort()
    .at(-1);
}
