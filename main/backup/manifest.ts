import { createHash } from 'node:crypto';
import { Refusal } from '#shared/refusal';
import { canonicalJson } from '../keys/canonical-json';
import { type SlotBObject, validateSlotBObject } from '../keys/slot-b';
import { type Steps, toEnd } from '../steps';

/** The name of an archive contains its time and its schema version. Its manifest describes every other file in it. */

export const ARCHIVE_PREFIX = 'Orvane-';
/** The second prefix is from before the program got its present name. Such archives can still be read. */
export const ACCEPTED_ARCHIVE_PREFIXES = [ARCHIVE_PREFIX, 'Pellwick-'];
export const MANIFEST_FILENAME = 'manifest.json';
export const SNAPSHOT_FILENAME = 'db.sqlite3enc';
export const MANIFEST_VERSION = 1;

export const DB_PATH_RE = /^db\.sqlite3enc$/;
export const BLOB_PATH_RE = /^blobs\/([0-9a-f]{32}\.orvblob)$/;
export const CREATED_AT_RE = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}Z$/;
export const SEMVER_RE = /^\d+\.\d+\.\d+$/;
export const ARCHIVE_NAME_RE = new RegExp(
  `^(?:${ACCEPTED_ARCHIVE_PREFIXES.join('|')})(\\d{4})(\\d{2})(\\d{2})-(\\d{2})(\\d{2})(\\d{2})Z-schema(\\d+)-([0-9a-f]{4})\\.orvbak$`,
);
const SHA256_RE = /^[0-9a-f]{64}$/;

const MANIFEST_KEYS = ['v', 'appVersion', 'schemaVersion', 'createdAt', 'slotB', 'files'] as const;
const FILE_KEYS = ['path', 'sha256', 'bytes'];

export interface ManifestFile {
  path: string;
  sha256: string;
  bytes: number;
}

export interface BackupManifest {
  v: number;
  appVersion: string;
  schemaVersion: number;
  createdAt: string;
  slotB: SlotBObject;
  files: ManifestFile[];
}

export interface ArchiveNameParts {
  createdAt: Date;
  schemaVersion: number;
  suffix: string;
}

export interface ClosureReport {
  ok: boolean;
  missingFromArchive: string[];
  unlistedInManifest: string[];
  hashMismatches: string[];
  sizeMismatches: string[];
}

export class ManifestInvalid extends Refusal {}

// ── The name ──

export function archiveFilename(startedAt: Date, schemaVersion: number, suffix: string): string {
  if (!/^[0-9a-f]{4}$/.test(suffix))
    throw new Error('archive filename suffix must be 4 lowercase hex characters');
  const [date, time] = formatCreatedAt(startedAt).replace(/[-:Z]/g, '').split('T');
  const schema = String(schemaVersion).padStart(3, '0');
  return `${ARCHIVE_PREFIX}${date}-${time}Z-schema${schema}-${suffix}.orvbak`;
}

export function parseArchiveFilename(filename: string): ArchiveNameParts | undefined {
  const match = ARCHIVE_NAME_RE.exec(filename);
  if (!match) return undefined;
  const [, year, month, day, hour, minute, second, schema = '', suffix = ''] = match;
  const createdAt = realInstant(`${year}-${month}-${day}T${hour}:${minute}:${second}Z`);
  return createdAt && { createdAt, schemaVersion: Number(schema), suffix };
}

/** Returns the time in UTC, without fractions of a second. */
export function formatCreatedAt(instant: Date): string {
  return `${instant.toISOString().slice(0, 19)}Z`;
}

/**
 * Returns undefined for a date such as February 30 or for an hour 24. `Date` would accept them as a time on the next day or
 * later.
 */
function realInstant(text: string): Date | undefined {
  const instant = new Date(text);
  return !Number.isNaN(instant.getTime()) && formatCreatedAt(instant) === text ? instant : undefined;
}

// ── The manifest ──

export function compareManifestPaths(a: string, b: string): number {
  return Buffer.compare(Buffer.from(a), Buffer.from(b));
}

export function sortManifestFiles(files: readonly ManifestFile[]): ManifestFile[] {
  return files.toSorted((a, b) => compareManifestPaths(a.path, b.path));
}

/** Validates the manifest first, so that no archive is written that cannot be read again. */
export function serializeManifest(manifest: BackupManifest): Uint8Array {
  validateManifest(manifest);
  return Buffer.from(canonicalJson(manifest, MANIFEST_KEYS), 'utf8');
}

export function parseManifest(bytes: Uint8Array): BackupManifest {
  if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf)
    throw new ManifestInvalid('manifest.json has a byte-order mark; the format forbids one');
  const value = parseJson(bytes);
  validateManifest(value);
  return value;
}

function parseJson(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(Buffer.from(bytes).toString('utf8'));
  } catch {
    throw new ManifestInvalid('manifest.json is not valid JSON');
  }
}

export function validateManifest(value: unknown): asserts value is BackupManifest {
  if (!isObject(value)) throw new ManifestInvalid('manifest is not an object');
  const extra = extraKeys(value, MANIFEST_KEYS);
  if (extra) throw new ManifestInvalid(`manifest has unexpected field(s): ${extra}`);
  const missing = MANIFEST_KEYS.find((key) => value[key] === undefined);
  if (missing) throw new ManifestInvalid(`manifest is missing required field "${missing}"`);
  if (!isIntegerIn(value.v, 1, 255)) throw new ManifestInvalid('manifest "v" must be an integer in 1..255');
  if (!isText(value.appVersion, SEMVER_RE))
    throw new ManifestInvalid('manifest "appVersion" must be semver MAJOR.MINOR.PATCH');
  if (!isIntegerIn(value.schemaVersion, 1, 65535))
    throw new ManifestInvalid('manifest "schemaVersion" must be an integer in 1..65535');
  if (!isText(value.createdAt, CREATED_AT_RE))
    throw new ManifestInvalid(
      'manifest "createdAt" must be RFC 3339 UTC with Z and second precision (no offsets, no fractional seconds)',
    );
  if (!realInstant(value.createdAt))
    throw new ManifestInvalid(`manifest "createdAt" is not a real instant: ${value.createdAt}`);
  try {
    validateSlotBObject(value.slotB);
  } catch (error) {
    throw new ManifestInvalid(`manifest "slotB" is invalid: ${(error as Error).message}`);
  }
  if (!Array.isArray(value.files)) throw new ManifestInvalid('manifest "files" must be an array');
  validateFiles(value.files);
}

function validateFiles(files: readonly unknown[]): void {
  const seen = new Set<string>();
  let previous: string | undefined;
  for (const file of files) {
    if (!isObject(file)) throw new ManifestInvalid('manifest "files" entry is not an object');
    const extra = extraKeys(file, FILE_KEYS);
    if (extra) throw new ManifestInvalid(`manifest file entry has unexpected field(s): ${extra}`);
    const { path } = file;
    if (!isText(path, DB_PATH_RE) && !isText(path, BLOB_PATH_RE))
      throw new ManifestInvalid(
        `manifest file path "${String(path)}" matches neither "db.sqlite3enc" nor "blobs/<32 hex>.orvblob"`,
      );
    if (!isText(file.sha256, SHA256_RE))
      throw new ManifestInvalid(`manifest file "${path}" has a malformed sha256`);
    if (!isIntegerIn(file.bytes, 0, Number.MAX_SAFE_INTEGER))
      throw new ManifestInvalid(`manifest file "${path}" has a malformed byte count`);
    if (seen.has(path)) throw new ManifestInvalid(`manifest lists "${path}" more than once`);
    seen.add(path);
    if (previous !== undefined && compareManifestPaths(previous, path) > 0)
      throw new ManifestInvalid(
        `manifest "files" is not sorted ascending by path ("${previous}" before "${path}")`,
      );
    previous = path;
  }
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}

function isText(value: unknown, form: RegExp): value is string {
  return typeof value === 'string' && form.test(value);
}

function isIntegerIn(value: unknown, low: number, high: number): boolean {
  return Number.isInteger(value) && (value as number) >= low && (value as number) <= high;
}

function extraKeys(value: object, known: readonly string[]): string {
  return Object.keys(value)
    .filter((key) => !known.includes(key))
    .join(', ');
}

// ── The check of an archive against its manifest ──

/** Returns the hash and size of a file, as the manifest has them. */
export const digest = (pieces: Iterable<Uint8Array>) => toEnd(digestInSteps(pieces));

export function* digestInSteps(pieces: Iterable<Uint8Array>): Steps<Omit<ManifestFile, 'path'>> {
  const hash = createHash('sha256');
  let bytes = 0;
  for (const piece of pieces) {
    hash.update(piece);
    bytes += piece.length;
    yield;
  }
  return { sha256: hash.digest('hex'), bytes };
}

/**
 * Checks that the archive has exactly the files that the manifest lists, with the same content. So a removed file is found,
 * and an added one as well.
 */
export function checkClosure(manifest: BackupManifest, found: readonly ManifestFile[]): ClosureReport {
  const listed = new Set(manifest.files.map((file) => file.path));
  const inArchive = new Map(found.map((file) => [file.path, file]));
  const pathsWhere = (differs: (listed: ManifestFile, found: ManifestFile) => boolean) =>
    manifest.files
      .filter((file) => {
        const there = inArchive.get(file.path);
        return there !== undefined && differs(file, there);
      })
      .map((file) => file.path);

  const lists = {
    missingFromArchive: [...listed].filter((path) => !inArchive.has(path)),
    unlistedInManifest: [...inArchive.keys()].filter((path) => !listed.has(path)),
    hashMismatches: pathsWhere((file, there) => there.sha256 !== file.sha256),
    sizeMismatches: pathsWhere((file, there) => there.bytes !== file.bytes),
  };
  return { ok: Object.values(lists).every((paths) => paths.length === 0), ...lists };
}

export function describeClosureFailure(report: ClosureReport): string {
  const pieces: [label: string, paths: string[]][] = [
    ['missing from the archive', report.missingFromArchive],
    ['present but not listed', report.unlistedInManifest],
    ['content does not match its hash', report.hashMismatches],
    ['wrong size', report.sizeMismatches],
  ];
  return pieces
    .filter(([, paths]) => paths.length > 0)
    .map(([label, paths]) => `${label}: ${paths.join(', ')}`)
    .join('; ');
}
