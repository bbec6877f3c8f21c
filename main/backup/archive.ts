import { createHash, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { Refusal } from '#shared/refusal';
import { BLOB_EXTENSION, isSoundInSteps } from '../blobs/store';
import { makeFolder, readPieces, syncFolder, tidyAway, writeInSteps } from '../disk';
import type { SlotBObject } from '../keys/slot-b';
import { type Steps, toEnd } from '../steps';
import { readBack } from './backup-disk';
import {
  archiveFilename,
  type BackupManifest,
  checkClosure,
  describeClosureFailure,
  digestInSteps,
  formatCreatedAt,
  MANIFEST_FILENAME,
  MANIFEST_VERSION,
  type ManifestFile,
  parseArchiveFilename,
  parseManifest,
  SNAPSHOT_FILENAME,
  serializeManifest,
  sortManifestFiles,
} from './manifest';
import { buildSnapshotInSteps } from './snapshot';
import {
  ArchiveRejected,
  crcOf,
  joined,
  onDisk,
  type Pieces,
  readZip,
  readZipEntryFromFile,
  type SealedFile,
  type Source,
  within4GB,
  writeZip,
} from './zip';

export interface BackupRequest {
  sourcePath: string;
  blobDir: string;
  /** Ids of attachments. If the file of one is missing, no backup is written. */
  blobIds: readonly string[];
  /** Ids of files that may be missing, such as removed ones. The archive includes those that are still on disk. */
  optionalBlobIds?: readonly string[];
  destinationDir: string;
  key: Uint8Array;
  slotB: SlotBObject;
  appVersion: string;
  now?: Date;
  randomSuffix?: string;
}

export interface PublishedBackup {
  path: string;
  filename: string;
  bytes: number;
  manifest: BackupManifest;
  absentOptionalBlobs: string[];
  /** Damaged files, which the archive holds as they are. An older archive may hold them undamaged. */
  damagedBlobs: string[];
}

/**
 * An archive that has passed all checks. `entries` are its files without the manifest. `contents` reads a file from the
 * archive again, and checks its hash again.
 */
export interface VerifiedArchive {
  manifest: BackupManifest;
  entries: { path: string; contents: Pieces }[];
}

export interface ArchiveListing {
  filename: string;
  path: string;
  createdAt: Date;
  schemaVersion: number;
  bytes: number;
  /** Identifies the recovery passphrase that opens the archive. Absent if its manifest cannot be read. */
  slotBSalt?: string;
}

export class BackupFailed extends Refusal {}

export class BlobsMissing extends BackupFailed {
  constructor(readonly blobIds: string[]) {
    super(
      `blob ${blobIds[0]} is referenced by the database but its file is missing. The backup was not written.`,
    );
  }
}

const WORK_FOLDER = /^\.orvbak-work-[0-9a-f]{4}-(\d+)$/;
/**
 * After an hour, no running backup uses a work folder any more, not even one of another computer that shares the backup
 * folder.
 */
const LEFT_BEHIND_MS = 60 * 60 * 1000;

/**
 * Writes one archive, and returns when it is verified and has its final name. Until then all files are in a work folder next
 * to it. So a backup that is stopped never leaves half an archive in the list.
 */
export const createBackup = (request: BackupRequest) => toEnd(createBackupInSteps(request));

/**
 * The archive holds the database as it is at the first step, and the attachments that `request` names. Later changes are not
 * in it.
 */
export function* createBackupInSteps(request: BackupRequest): Steps<PublishedBackup> {
  const { destinationDir, now = new Date(), randomSuffix = randomBytes(2).toString('hex') } = request;
  makeFolder(destinationDir);
  sweepWorkFolders(destinationDir, now);
  const workDir = join(destinationDir, `.orvbak-work-${randomSuffix}-${now.getTime()}`);
  mkdirSync(workDir);
  try {
    return yield* publish(request, workDir, now, randomSuffix);
  } finally {
    tidyAway(workDir);
  }
}

/** Deletes the work folders of backups that were killed. Each can be as large as an archive. */
function sweepWorkFolders(folder: string, now: Date): void {
  for (const name of readdirSync(folder)) {
    const startedAt = WORK_FOLDER.exec(name)?.[1];
    if (startedAt && now.getTime() - Number(startedAt) > LEFT_BEHIND_MS) tidyAway(join(folder, name));
  }
}

function* publish(
  request: BackupRequest,
  workDir: string,
  now: Date,
  suffix: string,
): Steps<PublishedBackup> {
  const snapshotPath = join(workDir, SNAPSHOT_FILENAME);
  const { schemaVersion } = yield* buildSnapshotInSteps({ ...request, tempPath: snapshotPath });
  const { blobs, absentOptionalBlobs, damagedBlobs } = yield* collectBlobs(request);
  const contents = [yield* sealedFile(SNAPSHOT_FILENAME, snapshotPath), ...blobs];
  const manifest: BackupManifest = {
    v: MANIFEST_VERSION,
    appVersion: request.appVersion,
    schemaVersion,
    createdAt: formatCreatedAt(now),
    slotB: request.slotB,
    files: sortManifestFiles(contents.map(({ path, sha256, bytes }) => ({ path, sha256, bytes }))),
  };
  const description = { path: MANIFEST_FILENAME, data: serializeManifest(manifest) };

  const filename = archiveFilename(now, schemaVersion, suffix);
  const path = join(request.destinationDir, filename);
  if (existsSync(path))
    throw new BackupFailed(`an archive named ${filename} already exists — refusing to overwrite`);
  const staged = join(workDir, filename);
  yield* writeInSteps(staged, writeZip([description, ...contents]));
  yield* readBack(verifyArchiveInSteps(onDisk(staged)));
  const { size: bytes } = statSync(staged);
  renameSync(staged, path);
  syncFolder(request.destinationDir);

  const published = statSync(path, { throwIfNoEntry: false })?.size;
  if (published !== bytes) {
    const found = published === undefined ? 'missing' : `${published} bytes, expected ${bytes}`;
    throw new BackupFailed(
      `the backup was assembled and verified, but ${filename} is not on disk as written (${found}). Nothing is claiming that backup exists.`,
    );
  }
  return { path, filename, bytes, manifest, absentOptionalBlobs, damagedBlobs };
}

function* collectBlobs({ blobDir, blobIds, optionalBlobIds = [], key }: BackupRequest) {
  const required = new Set(blobIds);
  const absentOptionalBlobs: string[] = [];
  const missing: string[] = [];
  const containers: { id: string; name: string; path: string }[] = [];
  for (const id of [...new Set([...blobIds, ...optionalBlobIds])].sort()) {
    if (!/^[0-9a-f]{32}$/.test(id)) throw new BackupFailed(`refusing to back up a malformed blob id: ${id}`);
    const name = `${id}${BLOB_EXTENSION}`;
    const path = join(blobDir, name);
    if (existsSync(path)) containers.push({ id, name, path });
    else (required.has(id) ? missing : absentOptionalBlobs).push(id);
  }
  if (missing.length > 0) throw new BlobsMissing(missing);
  // Checks the total size before the files are read, because reading them takes long.
  within4GB(containers.reduce((sum, { path }) => sum + statSync(path).size, 0));
  const damagedBlobs: string[] = [];
  const blobs: (SealedFile & ManifestFile)[] = [];
  for (const { id, name, path } of containers) {
    if (!(yield* isSoundInSteps(path, key))) damagedBlobs.push(id);
    blobs.push(yield* sealedFile(`blobs/${name}`, path));
  }
  return { blobs, absentOptionalBlobs, damagedBlobs };
}

/** Reads a file for its hash and size. `writeZip` reads it once more, so that no attachment stays in memory. */
function* sealedFile(path: string, file: string): Steps<SealedFile & ManifestFile> {
  let crc = 0;
  const described = yield* digestInSteps(
    (function* () {
      for (const piece of readPieces(file)) {
        crc = crcOf(piece, crc);
        yield piece;
      }
    })(),
  );
  return { path, crc, contents: () => readPieces(file), ...described };
}

export const verifyArchive = (source: Source) => toEnd(verifyArchiveInSteps(source));

function* verifyArchiveInSteps(source: Source): Steps<VerifiedArchive> {
  let description: Uint8Array | undefined;
  const found: (ManifestFile & { contents: Pieces })[] = [];
  for (const { path, contents } of readZip(source)) {
    if (path === MANIFEST_FILENAME) description = joined(contents());
    else found.push({ path, contents, ...(yield* digestInSteps(contents())) });
  }
  if (!description) throw new ArchiveRejected(`archive has no ${MANIFEST_FILENAME}`);
  const manifest = parseManifest(description);
  const closure = checkClosure(manifest, found);
  if (!closure.ok)
    throw new ArchiveRejected(`archive failed its closure check — ${describeClosureFailure(closure)}`);
  return { manifest, entries: found.map((file) => ({ path: file.path, contents: () => asVerified(file) })) };
}

/** Reads a file of the archive and checks its hash again: on a stick, it can have changed since the archive was verified. */
function* asVerified({ path, sha256, contents }: ManifestFile & { contents: Pieces }): Generator<Uint8Array> {
  const hash = createHash('sha256');
  for (const piece of contents()) {
    hash.update(piece);
    yield piece;
  }
  if (hash.digest('hex') !== sha256)
    throw new ArchiveRejected(`archive entry "${path}" changed while it was read`);
}

export function verifyArchiveFile(path: string): VerifiedArchive {
  return verifyArchive(onDisk(path));
}

/** Reads only the archive's directory and manifest, because a folder can hold a dozen archives of hundreds of megabytes. */
export function peekSlotBSalt(path: string): string | undefined {
  try {
    return parseManifest(readZipEntryFromFile(path, MANIFEST_FILENAME)).slotB.salt;
  } catch {
    return undefined;
  }
}

/** Returns the archives of a folder, newest first. Recognises them by their names alone. */
export function listArchives(folder: string): ArchiveListing[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .flatMap((filename) => {
      const parts = parseArchiveFilename(filename);
      if (!parts) return [];
      const path = join(folder, filename);
      const { createdAt, schemaVersion } = parts;
      const { size: bytes, mtimeMs } = statSync(path);
      const listing = { filename, path, createdAt, schemaVersion, bytes, slotBSalt: peekSlotBSalt(path) };
      return [{ listing, mtimeMs }];
    })
    .sort(
      // The time in the name has whole seconds, so two backups can have the same.
      (a, b) => b.listing.createdAt.getTime() - a.listing.createdAt.getTime() || b.mtimeMs - a.mtimeMs,
    )
    .map(({ listing }) => listing);
}
