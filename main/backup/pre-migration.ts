import { statSync } from 'node:fs';
import { join } from 'node:path';
import { Refusal } from '#shared/refusal';
import { BLOB_EXTENSION } from '../blobs/store';
import { openDatabase } from '../db/connection';
import { diskFault } from '../disk-faults';
import type { AppPaths } from '../paths';
import { requirePaths, requirePlatform, state } from '../state';
import { BackupFailed, createBackup, type PublishedBackup } from './archive';
import { recordAndPrune } from './settle';
import { assertNotUnplugged, earlierOnesAway } from './unplugged';

/**
 * Before each step of a schema upgrade. The one backup whose failure blocks work: without it there is no way back. Before
 * a restore there is one as well, which blocks nothing.
 */

export const FALLBACK_BADGE = 'fallback backup — move it when your backup folder returns';

export class MigrationStoppedSafely extends Refusal {
  constructor(
    readonly toVersion: number,
    failures: readonly string[],
  ) {
    super(
      [
        'Orvane needs to update how your data is stored, but it could not make a backup first, so it stopped instead of continuing.',
        'Your data has not been changed.',
        failures.join('\n'),
        'Free up some disk space, or reconnect the drive with your backup folder, then start Orvane again.',
      ].join('\n\n'),
    );
  }
}

interface PreMigrationOutcome {
  ok: true;
  path: string;
  via: 'primary' | 'fallback';
  filename: string;
  badge?: string;
}

interface PreMigrationDependencies<Written extends { filename: string }> {
  primaryDir: string | null;
  fallbackDir: string;
  write(folder: string): Written;
  /** Thins the folder after the archive is published. */
  settle?(folder: string, written: Written): void;
  report?(badge: string): void;
}

/** Never returns without having written an archive. */
export function runPreMigrationBackup<Written extends { filename: string }>(
  { primaryDir, fallbackDir, write, settle, report }: PreMigrationDependencies<Written>,
  toVersion: number,
): PreMigrationOutcome {
  const failures: string[] = [];
  const attempt = (folder: string, label: string) => {
    let written: Written;
    try {
      written = write(folder);
    } catch (error) {
      failures.push(`${label} (${folder}): ${diskFault(error) ?? (error as Error).message}`);
      return undefined;
    }
    try {
      settle?.(folder, written);
    } catch (error) {
      console.warn(`[migrate] retention in ${folder} did not run: ${(error as Error).message}`);
    }
    return { path: join(folder, written.filename), filename: written.filename };
  };

  if (primaryDir) {
    const written = attempt(primaryDir, 'Backup folder');
    if (written) return { ok: true, via: 'primary', ...written };
  } else {
    failures.push('No backup folder has been chosen yet.');
  }
  const written = attempt(fallbackDir, 'Fallback folder');
  if (!written) throw new MigrationStoppedSafely(toVersion, failures);
  report?.(FALLBACK_BADGE);
  return { ok: true, via: 'fallback', ...written, badge: FALLBACK_BADGE };
}

/** Runs while the connection that is being migrated stands idle between two steps. */
export function preMigrationBackup(
  masterKey: Uint8Array,
  toVersion: number,
  primaryDir: string | null,
  slotB = state.config?.slotB,
): PreMigrationOutcome {
  const paths = requirePaths();
  const { dataDir, dbPath, blobDir, fallbackBackupDir } = paths;
  const write = (destinationDir: string): PublishedBackup => {
    if (!slotB) throw new Error('Orvane is not unlocked yet.');
    if (destinationDir !== fallbackBackupDir) {
      assertNotUnplugged(dataDir, destinationDir);
      if (earlierOnesAway(dataDir, destinationDir).length > 0)
        throw new BackupFailed('None of your earlier backups is there.');
    }
    return createBackup({
      sourcePath: dbPath,
      blobDir,
      blobIds: [],
      optionalBlobIds: attachmentsOf(paths, masterKey),
      destinationDir,
      key: masterKey,
      slotB,
      appVersion: requirePlatform().app.version,
    });
  };
  const outcome = runPreMigrationBackup(
    {
      primaryDir,
      fallbackDir: fallbackBackupDir,
      write,
      settle: (folder, written) => {
        // An older archive may still hold what is missing in this one, as it may hold whole what is damaged.
        const damagedBlobs = [...written.damagedBlobs, ...written.absentOptionalBlobs];
        recordAndPrune(dataDir, folder, { ...written, damagedBlobs });
      },
      report: (badge) => console.warn(`[migrate] ${badge}`),
    },
    toVersion,
  );
  console.log(`[migrate] pre-migration backup written via ${outcome.via}: ${outcome.filename}`);
  return outcome;
}

/** An archive holds 4 GB. The rest is for the database. */
const ROOM_FOR_ATTACHMENTS = 3 * 1024 ** 3;

/**
 * Every attachment, or restoring this archive would lose them all. When there are more than it can hold, the
 * newest: neither these nor a missing file may stop an upgrade for good, so none is demanded. The attachment
 * store opens only after the upgrade, so the table is asked directly.
 */
function attachmentsOf({ dbPath, blobDir }: AppPaths, key: Uint8Array): string[] {
  const db = openDatabase(dbPath, { key, mustExist: true });
  try {
    const columns = db.pragma('table_info(blob)') as { name: string }[];
    const canBeDestroyed = columns.some((column) => column.name === 'destroyed_at');
    const rows = db
      .prepare(
        `SELECT id FROM blob ${canBeDestroyed ? 'WHERE destroyed_at IS NULL' : ''}
         ORDER BY voided_at IS NOT NULL, created_at DESC`,
      )
      .all() as { id: string }[];
    let room = ROOM_FOR_ATTACHMENTS;
    return rows.flatMap(({ id }) => {
      const size = statSync(join(blobDir, id + BLOB_EXTENSION), { throwIfNoEntry: false })?.size ?? 0;
      if (size > room) return [];
      room -= size;
      return [id];
    });
  } finally {
    db.close();
  }
}
