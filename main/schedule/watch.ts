import type { WatchedRows } from '../print';

const rows = (table: string, where: string): WatchedRows => ({ table, where: () => where, live: 'TRUE' });

/**
 * These rows decide which dates have school, and which cycle day each date is. Every printed document about a day depends on
 * them.
 */
export const SCHOOL_DAYS: WatchedRows[] = [
  rows('calendar_day', 'year_id = :yearId'),
  rows('schedule_cycle', 'year_id = :yearId'),
  rows('cycle_day', 'cycle_id IN (SELECT id FROM schedule_cycle WHERE year_id = :yearId)'),
];
