import { statSync } from 'node:fs';
import { join } from 'node:path';
import { Refusal } from '#shared/refusal';
import { keepForGood, preMigrationBackup } from '../backup';
import { BlobStore } from '../blobs/store';
import { folderInMemory } from '../blobs/viewing-copies';
import { openDatabase, refreshPlannerStatistics, userVersion } from '../db/connection';
import { loadMigrations, type Migration, migrate } from '../db/migrate';
import type { Db } from '../db/sql';
import { describeActiveYearCollision } from '../db/year';
import { releaseUnfiled } from '../files';
import { readRecoveryCardState } from '../keys';
import { backupFolder } from '../settings';
import { requirePaths, requirePlatform, state } from '../state';
import { savedCoverSettings } from './cover-settings';

class ClassDataMissing extends Refusal {
  constructor(path: string) {
    super(
      [
        `Your class data is not where Orvane keeps it (${path}). Orvane has not made a new, empty file in its place.`,
        'If a clean-up program or a virus scanner has moved the file, put it back and start Orvane again. Otherwise, restore from a backup.',
      ].join('\n\n'),
    );
  }
}

/** Opens the class data and upgrades it. Only then can the rest of the program use it. */
export function openLiveDatabase(masterKey: Uint8Array): void {
  const { dataDir, dbPath, blobDir, sessionTempDir } = requirePaths();
  const established = readRecoveryCardState(state.config).acknowledged;
  if (established && isEmpty(dbPath)) throw new ClassDataMissing(dbPath);

  const db = openDatabase(dbPath, { key: masterKey });
  try {
    const isNew = userVersion(db) === 0;
    // There is a backup before each step of the upgrade, and each would replace the last one of the same day. But only the
    // first contains the data as it was before the upgrade. So it is kept for good before the second one is made, in case
    // the upgrade stops half way and continues at the next start.
    let wayBack: string | undefined;
    migrateLive(db, ({ version }) => {
      if (isNew) return;
      if (wayBack) keepForGood(dataDir, wayBack);
      const { path } = preMigrationBackup(masterKey, version, backupFolder(db));
      wayBack ??= path;
    });
    if (wayBack) keepForGood(dataDir, wayBack);
    refreshStatistics(db);
    const blobs = new BlobStore(
      ...([blobDir, sessionTempDir, masterKey, db] as const),
      folderInMemory(dataDir),
    );
    if (!isNew) sweepOrphans(db, blobs);
    // At the start there is no privacy cover yet. It exists if data is opened later, after a restore or a lost key.
    state.conceal?.updateSettings(savedCoverSettings(db));
    Object.assign(state, { db, blobs });
  } catch (error) {
    db.close();
    throw error;
  }
}

export function highestKnownSchema(): number {
  return shippedMigrations().at(-1)?.version ?? 0;
}

export function shippedMigrations(): Migration[] {
  return loadMigrations(join(requirePlatform().app.folder, 'db', 'migrations'));
}

function migrateLive(db: Db, beforeEach: (migration: Migration) => void): void {
  try {
    migrate(db, shippedMigrations(), { beforeEach });
  } catch (error) {
    const collision = isActiveYearRefusal(error) ? describeActiveYearCollision(db) : undefined;
    throw collision ? new Refusal(collision) : error;
  }
}

const isActiveYearRefusal = (error: unknown) =>
  error instanceof Error && /^UNIQUE constraint failed: .*school_year/.test(error.message);

/**
 * Updates the statistics for the query planner. An error is only logged, because the program works without them: on a full
 * disk this fails while everything else still works.
 */
export function refreshStatistics(db: Db): void {
  try {
    const { analyzed } = refreshPlannerStatistics(db);
    if (analyzed.length > 0) console.log(`[db] re-analysed ${analyzed.length} outgrown table(s)`);
  } catch (error) {
    console.error('[db] planner statistics refresh failed:', error);
  }
}

function sweepOrphans(db: Db, blobs: BlobStore): void {
  try {
    releaseUnfiled(db);
    const { missingFiles } = blobs.sweepOrphans();
    if (missingFiles.length > 0) {
      console.warn(`[blobs] ${missingFiles.length} attachment file(s) referenced but missing`);
    }
  } catch (error) {
    console.error('[blobs] leftover files could not be removed:', error);
  }
}

function isEmpty(path: string): boolean {
  return (statSync(path, { throwIfNoEntry: false })?.size ?? 0) === 0;
}
