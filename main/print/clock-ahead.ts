import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { forTheLog } from '../ipc/door';
import { state } from '../state';

/*
 * A print that was made while the clock ran ahead is later than every change after it, so it can never be seen to be out of
 * date. That shows only until its day is here, and is written down before.
 */

const LOGS = ['document_print', 'emergency_kit_print'];
/** Stands in the place of what such a print remembers of the records. */
const AHEAD = '"clock ahead"';
const LOOK_EVERY_MS = 60 * 60 * 1000;

export const wasClockAhead = (signature: string | null): boolean => signature === AHEAD;

export function notePrintsAhead(db: Db): void {
  for (const log of LOGS)
    sql(
      db,
      `UPDATE ${log} SET watch_signature = :ahead
       WHERE substr(printed_at, 1, 19) > :now AND watch_signature IS NOT :ahead`,
    ).run({ ahead: AHEAD, now: nowIso() });
}

/** Nobody may ask for a page's freshness until its day is here. */
export function watchForPrintsAhead(): void {
  const look = () => {
    try {
      if (state.db) notePrintsAhead(state.db);
    } catch (error) {
      console.error(`[print] prints from a day to come were not noted: ${forTheLog(error)}`);
    }
  };
  look();
  setInterval(look, LOOK_EVERY_MS);
}
