import type { Db } from '../db/sql';
import { insertRow } from '../db/testing';

/** The default day "Usual", whose id is "usual": Reading 09:00–10:00, Math 10:00–11:00. */
export function usualDay(db: Db, yearId: string): void {
  insertRow(db, 'day_template', { id: 'usual', year_id: yearId, name: 'Usual', is_default: 1 });
  for (const [label, start_time, end_time] of [
    ['Math', '10:00', '11:00'],
    ['Reading', '09:00', '10:00'],
  ] as const)
    insertRow(db, 'schedule_block', { id: label, template_id: 'usual', label, start_time, end_time });
}

/** Adds a rotation of the days A, B and C, which have these letters as their ids. It begins with A on Tuesday 2026-09-01. */
export function rotation(db: Db, yearId: string): void {
  const cycle_id = insertRow(db, 'schedule_cycle', {
    year_id: yearId,
    kind: 'rotating',
    anchor_date: '2026-09-01',
  });
  for (const [ordinal, id] of ['A', 'B', 'C'].entries())
    insertRow(db, 'cycle_day', { id, cycle_id, label: id, ordinal });
}
