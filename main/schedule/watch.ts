import type { WatchedRows } from '../print';

const rows = (table: string, where: string): WatchedRows => ({ table, where: () => where, live: 'TRUE' });

/** Which dates have school, and which day of the cycle each of them is, for every paper that is about a day. */
export const SCHOOL_DAYS: WatchedRows[] = [
  rows('calendar_day', 'year_id = :yearId'),
  rows('schedule_cycle', 'year_id = :yearId'),
  rows('cycle_day', 'cycle_id IN (SELECT id FROM schedule_cycle WHERE year_id = :yearId)'),
];
