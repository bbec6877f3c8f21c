import { existsSync, mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { Refusal } from '#shared/refusal';
import { BLOB_EXTENSION, isSound } from '../blobs/store';
import { openDatabase, userVersion } from '../db/connection';
import type { Migration } from '../db/migrate';
import type { Db } from '../db/sql';
import { deleteRetrying, syncFolder, tidyAway, writeAndSync } from '../disk';
import { unwrapMasterKey } from '../keys/slot-b';
import type { AppPaths } from '../paths';
import { backupFolder, forgetBackupFolder } from '../settings';
import { type VerifiedArchive, verifyArchiveFile } from './archive';
import {
  type BackupManifest,
  BLOB_PATH_RE,
  MANIFEST_VERSION,
  ManifestInvalid,
  SNAPSHOT_FILENAME,
} from './manifest';
import { foreignSchemaObject } from './own-schema';
import {
  commitRestore,
  finishInterruptedRestore,
  probeDirOf,
  type SafeCommit,
  stagedPaths,
  stagingDirOf,
} from './swap';
import { ArchiveRejected } from './zip';

/**
 * Replaces the live data with the data of an archive. Whatever can be wrong with the archive is found before any live data
 * is moved.
 */

export interface RestorePreview {
  manifest: BackupManifest;
  archivePath: string;
  createdAt: string;
  schemaVersion: number;
  appSchemaVersion: number;
  needsMigration: boolean;
  blobCount: number;
  totalBytes: number;
  students: number | null;
  schoolYears: number | null;
}

export interface InspectedArchive {
  preview: RestorePreview;
  archive: VerifiedArchive;
  key: Uint8Array;
}

interface VerifiedRows {
  students: number;
  years: number;
  schemaVersion: number;
}

export class RestoreRefused extends Refusal {}

const updateToRestore = (what: string) =>
  new RestoreRefused(
    `This backup was made by a newer version of Orvane (${what}). Update the app to restore it.`,
  );

/** Opens and checks an archive without touching the live data. If both `key` and `passphrase` are given, uses `key`. */
export async function inspectArchive(options: {
  archivePath: string;
  /** The archive's database is unpacked in this folder, because a stick can be full or write-protected. */
  dataDir: string;
  /** All migrations of this version of the program. */
  migrations: readonly Migration[];
  key?: Uint8Array;
  passphrase?: string;
}): Promise<InspectedArchive> {
  const { archivePath, dataDir, migrations } = options;
  const appSchemaVersion = migrations.at(-1)?.version ?? 0;
  if (!existsSync(archivePath)) throw new RestoreRefused(`No backup file at ${archivePath}.`);
  const archive = openArchive(archivePath);
  const { manifest } = archive;
  if (manifest.v > MANIFEST_VERSION)
    throw updateToRestore(`backup format ${manifest.v}, this app understands ${MANIFEST_VERSION}`);
  if (manifest.schemaVersion > appSchemaVersion)
    throw updateToRestore(`data version ${manifest.schemaVersion}, this app understands ${appSchemaVersion}`);
  const key = options.key ?? (await keyFromPassphrase(manifest, options.passphrase));
  const counts = probeSnapshot(archive, { key, migrations, folder: probeDirOf({ dataDir }) });
  const preview: RestorePreview = {
    manifest,
    archivePath,
    createdAt: manifest.createdAt,
    schemaVersion: manifest.schemaVersion,
    appSchemaVersion,
    needsMigration: manifest.schemaVersion < appSchemaVersion,
    blobCount: manifest.files.filter((file) => file.path !== SNAPSHOT_FILENAME).length,
    totalBytes: manifest.files.reduce((sum, file) => sum + file.bytes, 0),
    ...counts,
  };
  return { preview, archive, key };
}

function openArchive(path: string): VerifiedArchive {
  try {
    return verifyArchiveFile(path);
  } catch (error) {
    if (!(error instanceof ArchiveRejected || error instanceof ManifestInvalid)) throw error;
    throw new RestoreRefused(
      `This file is not a whole Orvane backup. It may have been cut short when it was copied, or damaged since. Nothing has been changed: try another backup. (${error.message})`,
    );
  }
}

async function keyFromPassphrase(manifest: BackupManifest, passphrase?: string): Promise<Uint8Array> {
  if (!passphrase)
    throw new RestoreRefused(
      'Restoring needs either the key from this computer or your recovery passphrase.',
    );
  return unwrapMasterKey(manifest.slotB, passphrase);
}

/** Checks the database of the archive in a temporary copy, which it deletes afterwards. */
function probeSnapshot(
  { manifest, entries }: VerifiedArchive,
  { key, migrations, folder }: { key: Uint8Array; migrations: readonly Migration[]; folder: string },
) {
  const snapshot = entries.find((entry) => entry.path === SNAPSHOT_FILENAME);
  if (!snapshot) throw new RestoreRefused(`This backup contains no database (${SNAPSHOT_FILENAME}).`);
  const path = join(folder, SNAPSHOT_FILENAME);
  try {
    deleteRetrying(folder);
    mkdirSync(folder, { mode: 0o700 });
    writeAndSync(path, snapshot.contents());
    const db = openDatabase(path, { key, mustExist: true, journalMode: 'DELETE' });
    try {
      const version = userVersion(db);
      if (version !== manifest.schemaVersion)
        throw new RestoreRefused(
          `This backup's description does not match the database inside it (the file says data version ${version}, the description says ${manifest.schemaVersion}). The backup may have been altered. Restoring it is not safe.`,
        );
      assertOwnSchema(db, migrations);
      return countLiveRows(db);
    } finally {
      db.close();
    }
  } finally {
    tidyAway(folder);
  }
}

function assertOwnSchema(db: Db, migrations: readonly Migration[]): void {
  const foreign = foreignSchemaObject(db, migrations);
  if (foreign === undefined) return;
  console.error(`[backup] the archive differs from what Orvane makes: ${foreign}`);
  throw new RestoreRefused(
    'The database inside this backup is not built as Orvane builds it. The backup may have been altered. Restoring it is not safe.',
  );
}

function countLiveRows(db: Db): Pick<RestorePreview, 'students' | 'schoolYears'> {
  try {
    return {
      students: countRows(db, 'student WHERE voided_at IS NULL'),
      schoolYears: countRows(db, 'school_year WHERE voided_at IS NULL'),
    };
  } catch {
    // In older archives, `school_year` has no column `voided_at`.
    return { students: null, schoolYears: null };
  }
}

function countRows(db: Db, from: string): number {
  return (db.prepare(`SELECT count(*) AS n FROM ${from}`).get() as { n: number }).n;
}

export interface StagedRestore {
  /** The database and every attachment. */
  restoredFiles: number;
  /** Attachments that were damaged in the archive already. They are restored as they are. */
  damagedBlobs: string[];
  verifiedRows: VerifiedRows;
  /** The backup folder from the settings in the archive. It is not used on this computer. */
  inheritedBackupFolder: string | null;
}

interface RestoreOptions {
  archive: VerifiedArchive;
  key: Uint8Array;
  appSchemaVersion: number;
  paths: AppPaths;
}

/** Writes the whole archive to a staging folder next to the live data, and checks it there. */
export function stageRestore({ archive, key, appSchemaVersion, paths }: RestoreOptions): StagedRestore {
  const stagingDir = stagingDirOf(paths);
  const staged = stagedPaths(paths);
  // Deletes what an earlier attempt left, because files of two archives must not mix.
  deleteRetrying(stagingDir);
  const damagedBlobs: string[] = [];
  try {
    mkdirSync(staged.blobDir, { recursive: true, mode: 0o700 });
    for (const { path, contents } of archive.entries) {
      if (path === SNAPSHOT_FILENAME) writeAndSync(staged.dbPath, contents());
      else if (BLOB_PATH_RE.test(path)) {
        const container = join(staged.blobDir, basename(path));
        writeAndSync(container, contents());
        if (!isSound(container, key)) damagedBlobs.push(basename(path, BLOB_EXTENSION));
      } else throw new RestoreRefused(`refusing to restore an unexpected entry: ${path}`);
    }
    if (!existsSync(staged.dbPath)) throw new RestoreRefused('the archive contains no database snapshot.');
    const verifiedRows = verifyStagedDatabase(staged.dbPath, key, appSchemaVersion);
    const inheritedBackupFolder = dropBackupFolder(staged.dbPath, key);
    syncFolder(staged.blobDir);
    syncFolder(stagingDir);
    return { restoredFiles: archive.entries.length, damagedBlobs, verifiedRows, inheritedBackupFolder };
  } catch (error) {
    tidyAway(stagingDir);
    throw error;
  }
}

/** Counts all rows, also removed ones, because the tables of older archives do not all mark removed rows. */
export function verifyStagedDatabase(path: string, key: Uint8Array, appSchemaVersion: number): VerifiedRows {
  const db = openDatabase(path, { key, mustExist: true });
  try {
    const verdict = integrityOf(db);
    if (verdict !== 'ok') {
      console.error(`[backup] the data in the archive is damaged: ${verdict}`);
      throw new RestoreRefused(
        'The class data in this backup is damaged. Nothing has been changed: try another backup.',
      );
    }
    const broken = (db.pragma('foreign_key_check') as unknown[]).length;
    if (broken > 0)
      throw new RestoreRefused(
        `the restored database is not internally consistent (${broken} broken reference(s)). Nothing has been changed.`,
      );
    const schemaVersion = userVersion(db);
    if (schemaVersion > appSchemaVersion)
      throw new RestoreRefused(
        `This backup was made by a newer version of Orvane (data version ${schemaVersion}; this app understands ${appSchemaVersion}). Update the app, then restore. Nothing has been changed.`,
      );
    return { years: countRows(db, 'school_year'), students: countRows(db, 'student'), schemaVersion };
  } finally {
    db.close();
  }
}

/** Returns "ok" or what is wrong. If SQLite cannot read a page at all, it throws instead of returning a result. */
function integrityOf(db: Db): unknown {
  try {
    return db.pragma('integrity_check', { simple: true });
  } catch (error) {
    return (error as Error).message;
  }
}

/**
 * Removes the backup folder from the restored settings, because the teacher chooses one for this computer. Done before the
 * data is live, so that a crash cannot bring the old folder into use.
 */
function dropBackupFolder(path: string, key: Uint8Array): string | null {
  const db = openDatabase(path, { key, mustExist: true, journalMode: 'DELETE' });
  try {
    const inherited = backupFolder(db);
    forgetBackupFolder(db);
    return inherited;
  } finally {
    db.close();
  }
}

interface RestoreResult extends StagedRestore {
  safetyCopyPath: string | null;
}

/**
 * Runs the whole restore. The live database stays open until everything is ready for the swap. Then `closeLiveData` has to
 * close it. The caller opens it again afterwards.
 */
export function performRestore(
  options: RestoreOptions & SafeCommit,
  closeLiveData: () => void,
): RestoreResult {
  finishInterruptedRestore(options.paths);
  const staged = stageRestore(options);
  closeLiveData();
  return { ...staged, safetyCopyPath: commitRestore(options.paths, options) };
}
