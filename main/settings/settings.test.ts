import { beforeEach, describe, expect, it } from 'vitest';
import type { Db } from '../db/sql';
import { testDatabase } from '../db/testing';
import { backupFolder, readAllSettings, readSetting, writeSetting } from '.';

describe('settings', () => {
  let db: Db;
  beforeEach(() => {
    db = testDatabase();
  });

  it('keep the last value written', () => {
    writeSetting(db, 'backup.folder', '/old');
    writeSetting(db, 'backup.folder', '/media/stick');
    expect(backupFolder(db)).toBe('/media/stick');
    expect(backupFolder()).toBeNull();
  });

  it('read a damaged value as not set, and the others normally', () => {
    writeSetting(db, 'app.theme', 'dark');
    writeSetting(db, 'backup.folder', 7);
    db.exec(
      "INSERT INTO app_setting (key, value_json, updated_at) VALUES ('a.b', '{oops', '2026-09-01T08:00:00')",
    );
    expect(readAllSettings(db)).toEqual({ 'app.theme': 'dark', 'backup.folder': 7, 'a.b': null });
    expect(readSetting(db, 'a.c')).toBeNull();
    expect(backupFolder(db)).toBeNull();
  });
});
