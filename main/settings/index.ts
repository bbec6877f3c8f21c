import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { state } from '../state';

/** The teacher's settings: one JSON value under each dotted key. */

const SAVE = `
  INSERT INTO app_setting (key, value_json, updated_at) VALUES (?, ?, ?)
  ON CONFLICT (key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at`;

/** Null when the setting was never made, and also when what is stored cannot be read. */
export function readSetting(db: Db, key: string): unknown {
  const row = sql<{ value_json: string }>(db, 'SELECT value_json FROM app_setting WHERE key = ?').get(key);
  return row ? parse(row.value_json) : null;
}

/** Whatever it holds. */
export function hasSetting(db: Db, key: string): boolean {
  return sql(db, 'SELECT 1 FROM app_setting WHERE key = ?').get(key) !== undefined;
}

export function readAllSettings(db: Db): Record<string, unknown> {
  const rows = sql<{ key: string; value_json: string }>(db, 'SELECT key, value_json FROM app_setting').all();
  return Object.fromEntries(rows.map((row) => [row.key, parse(row.value_json)]));
}

export function writeSetting(db: Db, key: string, value: unknown): void {
  sql(db, SAVE).run(key, JSON.stringify(value), nowIso());
}

/** A setting that is text. Without an open database no setting is made. */
export function stringSetting(key: string, db: Db | undefined = state.db): string | null {
  const value = db ? readSetting(db, key) : null;
  return typeof value === 'string' ? value : null;
}

/** Where the teacher keeps her backups. While a database is being migrated, ask that database. */
export function backupFolder(db?: Db): string | null {
  return stringSetting('backup.folder', db);
}

/** Leaves a mark, so that she is asked for another one. */
export function forgetBackupFolder(db: Db): void {
  writeSetting(db, 'backup.folder', null);
}

/** Backups were made of this data once, and now there is nowhere to put them. */
export function hasLostBackupFolder(db: Db): boolean {
  return hasSetting(db, 'backup.folder') && !backupFolder(db);
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}
