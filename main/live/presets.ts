import { randomUUID } from 'node:crypto';
import { presetFault } from '#shared/live/limits';
import type { TimerPreset } from '#shared/live/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { LiveError } from './error';

/** Reads and writes presets: lengths of time that each have a button on the timer. */

const PRESET = 'SELECT id, section_id AS sectionId, name, seconds, sort FROM timer_preset';

/** Returns the presets for all classes and, with `sectionId`, also those of that class. */
export function listPresets(db: Db, sectionId: string | null = null): TimerPreset[] {
  return sql<TimerPreset>(
    db,
    `${PRESET} WHERE section_id IS NULL OR section_id = ? ORDER BY sort, name, rowid`,
  ).all(sectionId);
}

interface NewPreset {
  name: string;
  seconds: number;
  /** If null or absent, the preset is for all classes. */
  sectionId?: string | null;
}

export const DEFAULT_PRESETS = [
  { name: '2 minutes', seconds: 120 },
  { name: '5 minutes', seconds: 300 },
  { name: '10 minutes', seconds: 600 },
  { name: '15 minutes', seconds: 900 },
];

/**
 * Adds the default presets for all classes, except those whose names are taken. The program never does this by itself, since
 * the teacher makes her own presets.
 */
export function seedPresets(db: Db): number {
  const add = sql(
    db,
    `INSERT INTO timer_preset (id, name, seconds, sort, created_at, updated_at)
     VALUES (:id, :name, :seconds, :sort, :now, :now) ON CONFLICT (name) WHERE section_id IS NULL DO NOTHING`,
  );
  return inTransaction(db, () =>
    DEFAULT_PRESETS.reduce(
      (added, preset, sort) =>
        added + Number(add.run({ ...preset, id: randomUUID(), sort, now: nowIso() }).changes),
      0,
    ),
  );
}

/**
 * If there is already a preset with this name for the same class (or for all classes), changes only its length. It keeps its
 * place in the row.
 */
export function savePreset(db: Db, { name, seconds, sectionId = null }: NewPreset): TimerPreset {
  const preset = { name: name.trim(), sectionId };
  if (!preset.name) throw new LiveError('A preset needs a name.');
  const fault = presetFault(seconds);
  if (fault) throw new LiveError(fault);
  if (sectionId) assertClassYearOpen(db, sectionId);

  const place = sectionId
    ? '(section_id, name) WHERE section_id IS NOT NULL'
    : '(name) WHERE section_id IS NULL';
  sql(
    db,
    `INSERT INTO timer_preset (id, section_id, name, seconds, sort, created_at, updated_at)
     VALUES (:id, :sectionId, :name, :seconds, (SELECT COALESCE(MAX(sort) + 1, 0) FROM timer_preset), :now, :now)
     ON CONFLICT ${place} DO UPDATE SET seconds = excluded.seconds, updated_at = excluded.updated_at`,
  ).run({ ...preset, id: randomUUID(), seconds, now: nowIso() });
  return sql<TimerPreset>(db, `${PRESET} WHERE section_id IS :sectionId AND name = :name`).get(
    preset,
  ) as TimerPreset;
}

export function removePreset(db: Db, presetId: string): void {
  sql(db, 'DELETE FROM timer_preset WHERE id = ?').run(presetId);
}
