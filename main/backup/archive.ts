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
  /** Containers that the archive must carry. */
  blobIds: readonly string[];
  /** Containers of removed files: carried as long as they are still on disk. */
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
  /** Carried as they are. An older archive may hold them whole. */
  damagedBlobs: string[];
}

/** What an archive carries, without its description. The data is read from the archive again, and tested again. */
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
  /** Tells which recovery passphrase opens the archive. Nothing when its manifest cannot be read. */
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
/** By then no backup is still being written, not even by another computer into a folder that both use. */
const LEFT_BEHIND_MS = 60 * 60 * 1000;

/**
 * Writes one archive and returns once it stands under its final name, verified. Until then everything happens
 * in a work folder beside it, so that whatever stops the run, no half archive is ever in the list.
 */
export const createBackup = (request: BackupRequest) => toEnd(createBackupInSteps(request));

/** The data and the files that were asked for are those of the first step. */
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

/** What a backup that was killed left there can be as large as all that follow. */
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
  // Before they are read, which takes its time.
  within4GB(containers.reduce((sum, { path }) => sum + statSync(path).size, 0));
  const damagedBlobs: string[] = [];
  const blobs: (SealedFile & ManifestFile)[] = [];
  for (const { id, name, path } of containers) {
    if (!(yield* isSoundInSteps(path, key))) damagedBlobs.push(id);
    blobs.push(yield* sealedFile(`blobs/${name}`, path));
  }
  return { blobs, absentOptionalBlobs, damagedBlobs };
}

/** Read once now for its description, and once more when the archive is written: no attachment stays in memory. */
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

/** A stick can be changed between the two readings. */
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

/** Reads the archive's directory and manifest only: a folder can hold a dozen archives of hundreds of megabytes. */
export function peekSlotBSalt(path: string): string | undefined {
  try {
    return parseManifest(readZipEntryFromFile(path, MANIFEST_FILENAME)).slotB.salt;
  } catch {
    return undefined;
  }
}

/** The archives of a folder, newest first, recognised by name alone. */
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
      // The name holds whole seconds, and two backups can share one.
      (a, b) => b.listing.createdAt.getTime() - a.listing.createdAt.getTime() || b.mtimeMs - a.mtimeMs,
    )
    .map(({ listing }) => listing);
}
