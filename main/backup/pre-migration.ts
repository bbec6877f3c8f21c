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
 * Makes a backup before each step of a schema upgrade. Without it there is no way back, so the upgrade stops if this backup
 * fails. A restore also makes such a backup first, but goes on if it fails.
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
  /** Deletes older archives, after the new one is published. */
  settle?(folder: string, written: Written): void;
  report?(badge: string): void;
}

/** Writes an archive to the backup folder or, if that fails, to the fallback folder. Throws if both fail. */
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

/** During an upgrade, this runs between two steps, while the connection that is being migrated is idle. */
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
        // Missing files are treated like damaged ones: no archive is deleted, because an older one may still hold them.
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

/** An archive can hold 4 GB. The remaining 1 GB is for the database. */
const ROOM_FOR_ATTACHMENTS = 3 * 1024 ** 3;

/**
 * Returns all attachments, because a restore of this archive would lose any that it lacks. If they do not fit into an
 * archive, returns the newest. The archive is written even if some do not fit or are missing: neither may block the upgrade
 * for good.
 *
 * Reads the table directly, because the attachment store opens only after the upgrade.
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
