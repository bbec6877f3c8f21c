import { randomUUID } from 'node:crypto';
import type { DayItem } from '#shared/schedule/day';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { ScheduleError } from './error';

/**
 * Reads and writes the blocks of a day template, and the specials (such as PE) of a cycle day. No other rows refer to them,
 * so a change overwrites the old values, and a removal deletes the row.
 */

const ITEM_COLUMNS = 'id, start_time AS start, end_time AS "end", section_id AS sectionId, location';
export const BLOCK_COLUMNS = `${ITEM_COLUMNS}, label, subject_id AS subjectId, 'block' AS source`;
export const SPECIAL_COLUMNS = `${ITEM_COLUMNS}, name AS label, 'special' AS source`;

interface Times {
  startTime: string;
  endTime: string;
}

interface BlockInput extends Times {
  label: string;
  sectionId?: string | null;
  subjectId?: string | null;
  location?: string | null;
}

interface SpecialInput extends Times {
  name: string;
  sectionId?: string | null;
  location?: string | null;
}

export function listBlocks(db: Db, templateId: string): DayItem[] {
  return sql<DayItem>(
    db,
    `SELECT ${BLOCK_COLUMNS} FROM schedule_block WHERE template_id = ? ORDER BY start_time, sort`,
  ).all(templateId);
}

export function addBlock(db: Db, templateId: string, input: BlockInput): string {
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO schedule_block (id, template_id, label, start_time, end_time, section_id, subject_id, location, sort,
                                 created_at, updated_at)
     VALUES (:id, :templateId, :label, :startTime, :endTime, :sectionId, :subjectId, :location,
             (SELECT coalesce(max(sort) + 1, 0) FROM schedule_block WHERE template_id = :templateId), :now, :now)`,
  ).run({ ...wholeBlock(input), id, templateId, now: nowIso() });
  return id;
}

/** Replaces the whole block: an optional field that `input` leaves out becomes null. */
export function updateBlock(db: Db, blockId: string, input: BlockInput): void {
  const { changes } = sql(
    db,
    `UPDATE schedule_block SET label = :label, start_time = :startTime, end_time = :endTime, section_id = :sectionId,
            subject_id = :subjectId, location = :location, updated_at = :now
     WHERE id = :blockId`,
  ).run({ ...wholeBlock(input), blockId, now: nowIso() });
  if (changes === 0) throw noSuchBlock();
}

export function removeBlock(db: Db, blockId: string): void {
  if (sql(db, 'DELETE FROM schedule_block WHERE id = ?').run(blockId).changes === 0) throw noSuchBlock();
}

const noSuchBlock = () => new ScheduleError('That block is not on this template any more.');

function wholeBlock(input: BlockInput): Required<BlockInput> {
  const label = input.label.trim();
  if (!label) throw new ScheduleError('A block needs a label.');
  if (input.startTime >= input.endTime) throw new ScheduleError('A block must end after it starts.');
  const { startTime, endTime, sectionId = null, subjectId = null, location = null } = input;
  return { label, startTime, endTime, sectionId, subjectId, location };
}

export function addSpecial(db: Db, cycleDayId: string, special: SpecialInput): string {
  const { startTime, endTime, sectionId = null, location = null } = special;
  const name = special.name.trim();
  if (!name) throw new ScheduleError('A special needs a name.');
  if (startTime >= endTime) throw new ScheduleError('A special must end after it starts.');
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO special_assignment (id, cycle_day_id, section_id, name, start_time, end_time, location,
                                     created_at, updated_at)
     VALUES (:id, :cycleDayId, :sectionId, :name, :startTime, :endTime, :location, :now, :now)`,
  ).run({ id, cycleDayId, sectionId, name, startTime, endTime, location, now: nowIso() });
  return id;
}

export function removeSpecial(db: Db, specialId: string): void {
  if (sql(db, 'DELETE FROM special_assignment WHERE id = ?').run(specialId).changes === 0)
    throw new ScheduleError('That special is not on this day any more.');
}
