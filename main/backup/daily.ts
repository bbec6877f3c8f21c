import type { PowerEvents } from '../../platform/types';
import { forTheLog } from '../ipc/door';
import { state } from '../state';
import { isBackedUpToday, runBackupBetweenCalls } from './run';

/** Lets the first screen load its data before a backup begins. */
const AFTER_START_MS = 2000;
/** After the computer wakes, a stick takes a while to be available again. */
const AFTER_WAKING_MS = 60 * 1000;
const NOW_AND_THEN_MS = 60 * 60 * 1000;

/**
 * Makes one backup on each day that the program is open. One that the teacher asked for counts as well. Compares dates and
 * does not count hours, because timers stand still while a laptop sleeps. If a backup fails, the next check tries again.
 */
export function backUpDaily(power: Pick<PowerEvents, 'on'>): void {
  setTimeout(() => look('launch backup failed (routine backups never block work):'), AFTER_START_MS);
  const later = () => look('scheduled backup failed:');
  power.on('resume', () => setTimeout(later, AFTER_WAKING_MS));
  setInterval(later, NOW_AND_THEN_MS);
}

function look(onFailure: string): void {
  if (state.status !== 'ready' || isBackedUpToday()) return;
  runBackupBetweenCalls().catch((error) => console.error(`[backup] ${onFailure} ${forTheLog(error)}`));
}
