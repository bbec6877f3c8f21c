import type { PowerEvents } from '../../platform/types';
import { forTheLog } from '../ipc/door';
import { state } from '../state';
import { isBackedUpToday, runBackupBetweenCalls } from './run';

/** The first screen gets its answers before a backup begins. */
const AFTER_START_MS = 2000;
/** A stick takes its time to come back. */
const AFTER_WAKING_MS = 60 * 1000;
const NOW_AND_THEN_MS = 60 * 60 * 1000;

/**
 * One backup on each day that the program is open, whoever makes it. Timers stand still while a laptop sleeps, so the
 * date is looked at and no hours are counted. What went wrong is tried again at the next look.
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
