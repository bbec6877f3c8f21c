import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { state } from '../state';

/** Stores the teacher's settings: a JSON value for each key, such as `backup.folder`. */

const SAVE = `
  INSERT INTO app_setting (key, value_json, updated_at) VALUES (?, ?, ?)
  ON CONFLICT (key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at`;

/** Returns null if the setting does not exist, and also if its value cannot be read. */
export function readSetting(db: Db, key: string): unknown {
  const row = sql<{ value_json: string }>(db, 'SELECT value_json FROM app_setting WHERE key = ?').get(key);
  return row ? parse(row.value_json) : null;
}

/** Also true if the value is null. */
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

/** Returns null if the setting is not a text, and also if no database is open. */
export function stringSetting(key: string, db: Db | undefined = state.db): string | null {
  const value = db ? readSetting(db, key) : null;
  return typeof value === 'string' ? value : null;
}

/** Returns the teacher's backup folder. During an upgrade, pass the database, which is not in `state` yet. */
export function backupFolder(db?: Db): string | null {
  return stringSetting('backup.folder', db);
}

/** Stores null and does not delete the setting, so that the teacher is asked for another folder. */
export function forgetBackupFolder(db: Db): void {
  writeSetting(db, 'backup.folder', null);
}

/** Whether this data had a backup folder once, and has none now. */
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
