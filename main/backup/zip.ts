import { statSync } from 'node:fs';
import { crc32, deflateRawSync, inflateRawSync } from 'node:zlib';
import { Refusal } from '#shared/refusal';
import { inPieces, readPieces } from '../disk';

/**
 * Writes and reads backup archives: ZIP files without ZIP64, folders, links or times. The reader is not made for other ZIP
 * files. It checks every rule before a name can be used as a path, and refuses the whole archive at the first violation.
 */

export interface ArchiveEntry {
  path: string;
  data: Uint8Array;
}

/**
 * Data that may be larger than the memory. Each call reads it anew, in pieces. A piece is valid only until the next one is
 * read.
 */
export type Pieces = () => Iterable<Uint8Array>;

/** An encrypted file. Compression would not make it smaller, so it is stored as it is. */
export interface SealedFile {
  path: string;
  bytes: number;
  crc: number;
  contents: Pieces;
}

export class ArchiveRejected extends Refusal {}

const LOCAL_HEADER_SIG = 0x04034b50;
const CENTRAL_HEADER_SIG = 0x02014b50;
const EOCD_SIG = 0x06054b50;
const ZIP64_EOCD_LOCATOR_SIG = 0x07064b50;
const METHOD_STORE = 0;
const METHOD_DEFLATE = 8;
const S_IFMT = 0xf000;
const S_IFLNK = 0xa000;

const LOCAL_BYTES = 30;
const CENTRAL_BYTES = 46;
const EOCD_BYTES = 22;
const LONGEST_COMMENT = 0xffff;
const UTF8_NAME = 0x0800;
const FIXED_DATE = 0x0021; // 1980-01-01, so that the same entries always make the same archive
const ZIP_VERSION = 20;
const U32_MAX = 0xffffffff;
const MIB = 1024 * 1024;

export function assertSafeEntryPath(name: string): void {
  const segments = name.split('/');
  const refuse = (what: string) => {
    throw new ArchiveRejected(`archive entry "${name}" ${what}`);
  };
  if (name === '') throw new ArchiveRejected('archive contains an entry with an empty name');
  if (name.length > 255) throw new ArchiveRejected(`archive entry name is too long: ${name.slice(0, 40)}…`);
  if (name.includes('\\')) refuse('contains a backslash');
  if (name.startsWith('/')) refuse('is an absolute path');
  if (/^[A-Za-z]:/.test(name)) refuse('is a drive-letter path');
  if (segments.includes('..')) refuse('contains a ".." segment');
  if (segments.includes('.')) refuse('contains a "." segment');
  if (name.endsWith('/')) refuse('is a directory entry');
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
  if (/[\u0000-\u001f\u007f]/.test(name)) refuse('contains a control character');
}

// ── Writing ──

/** Yields the archive in pieces. A piece is valid only until the next one is requested. */
export function* writeZip(entries: readonly (ArchiveEntry | SealedFile)[]): Generator<Uint8Array> {
  for (const { path } of entries) assertSafeEntryPath(path);
  const folded = new Set<string>();
  for (const { path } of entries) {
    const key = path.toLowerCase();
    if (folded.has(key)) throw new ArchiveRejected(`refusing to write duplicate entry name "${path}"`);
    folded.add(key);
  }

  const central: Uint8Array[] = [];
  let offset = 0;
  for (const entry of entries) {
    const name = Buffer.from(entry.path, 'utf8');
    const { method, crc, size, bytes, payload } = 'data' in entry ? packed(entry.data) : stored(entry);
    const common = Buffer.alloc(26);
    common.writeUInt16LE(ZIP_VERSION, 0);
    common.writeUInt16LE(UTF8_NAME, 2);
    common.writeUInt16LE(method, 4);
    common.writeUInt16LE(FIXED_DATE, 8);
    common.writeUInt32LE(crc, 10);
    common.writeUInt32LE(within4GB(bytes), 14);
    common.writeUInt32LE(within4GB(size), 18);
    common.writeUInt16LE(name.length, 22);

    const place = Buffer.alloc(14);
    place.writeUInt32LE(within4GB(offset), 10);
    central.push(u32(CENTRAL_HEADER_SIG), u16(ZIP_VERSION), common, place, name);
    yield Buffer.concat([u32(LOCAL_HEADER_SIG), common, name]);
    yield* payload;
    offset += LOCAL_BYTES + name.length + bytes;
  }

  const directory = Buffer.concat(central);
  if (entries.length > 0xffff) tooMuch();
  const end = Buffer.alloc(EOCD_BYTES);
  end.writeUInt32LE(EOCD_SIG, 0);
  end.writeUInt16LE(entries.length, 8);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(within4GB(directory.length), 12);
  end.writeUInt32LE(within4GB(offset), 16);
  within4GB(offset + directory.length + EOCD_BYTES);
  yield directory;
  yield end;
}

/** `size` is the length of the data itself, and `bytes` its length in the archive. */
function packed(data: Uint8Array) {
  const deflated = deflateRawSync(data, { level: 9 });
  const shrinks = deflated.length < data.length;
  const payload = shrinks ? deflated : data;
  return {
    method: shrinks ? METHOD_DEFLATE : METHOD_STORE,
    crc: crcOf(data),
    size: data.length,
    bytes: payload.length,
    payload: [payload],
  };
}

const stored = ({ crc, bytes, contents }: SealedFile) => ({
  method: METHOD_STORE,
  crc,
  size: bytes,
  bytes,
  payload: contents(),
});

export function within4GB(value: number): number {
  return value > U32_MAX ? tooMuch() : value;
}

function tooMuch(): never {
  throw new ArchiveRejected(
    'One backup can hold 4 GB and 65,535 files, and your attached files have outgrown that. No backup was written. On the Files screen, destroy those that you no longer need (removed ones count too), then back up again.',
  );
}

function u16(value: number): Buffer {
  const bytes = Buffer.alloc(2);
  bytes.writeUInt16LE(value);
  return bytes;
}

function u32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value);
  return bytes;
}

/** Returns the checksum of data. If the data comes in pieces, `before` is the result for the pieces before this one. */
export function crcOf(data: Uint8Array, before = 0): number {
  let crc = before;
  for (const piece of inPieces(data)) crc = crc32(piece, crc);
  return crc;
}

// ── Reading ──

/** Where an archive's bytes come from: memory, or a file of which only the needed parts are read. */
export interface Source {
  size: number;
  /** Reads fewer bytes if the archive ends before. */
  read(offset: number, length: number): Iterable<Uint8Array>;
}

export const onDisk = (path: string): Source => ({
  size: statSync(path).size,
  read: (offset, length) => readPieces(path, offset, length),
});

/** Only for small data. Copies each piece, because the next one overwrites it. */
export const joined = (pieces: Iterable<Uint8Array>): Buffer =>
  Buffer.concat(Array.from(pieces, (piece) => Buffer.from(piece)));

function bytesOf(source: Source, offset: number, length: number, what: string): Buffer {
  const bytes = joined(source.read(offset, length));
  if (bytes.length < Math.min(length, source.size - offset))
    throw new ArchiveRejected(`archive ended before its ${what}`);
  return bytes;
}

interface CentralRecord {
  name: string;
  method: number;
  crc: number;
  compressedSize: number;
  size: number;
  unixMode: number;
  localOffset: number;
}

/**
 * Yields the entries of an archive in order. Read all contents of an entry before you request the next one: its length and
 * checksum are checked only at the end.
 */
export function* readZip(source: Source): Generator<{ path: string; contents: Pieces }> {
  const end = readEndRecord(source);
  if (end.directoryOffset + end.directorySize > source.size) throw new ArchiveRejected(PAST_THE_END);

  const directory = readDirectory(source, end);
  const earlier = new Map<string, string>();
  let declared = 0;
  for (const record of centralRecords(directory, end.entryCount)) {
    const { name } = record;
    assertPlainFile(record);
    const twin = earlier.get(name.toLowerCase());
    if (twin === name) throw new ArchiveRejected(`archive contains duplicate entry name "${name}"`);
    if (twin !== undefined)
      throw new ArchiveRejected(`archive contains entries differing only by case: "${twin}" and "${name}"`);
    earlier.set(name.toLowerCase(), name);
    declared += record.size;
    assertPlausible(declared, source);
    yield { path: name, contents: () => extract(record, source) };
  }
}

/**
 * The largest entry that is read at once. Even the manifest of an archive with 65,535 files, the most possible, is smaller.
 */
const MOST_AT_ONCE = 16 * MIB;

/** Reads only the directory and this entry, and does not check the others. Use it to list archives, never to restore one. */
export function readZipEntryFromFile(path: string, entryName: string): Uint8Array {
  const source = onDisk(path);
  const end = readEndRecord(source);
  if (end.directoryOffset + end.directorySize > end.offset) throw new ArchiveRejected(PAST_THE_END);
  const directory = readDirectory(source, end);
  for (const record of centralRecords(directory, end.entryCount)) {
    if (record.name !== entryName) continue;
    assertPlainFile(record);
    if (Math.max(record.size, record.compressedSize) > MOST_AT_ONCE)
      throw new ArchiveRejected(`archive entry "${entryName}" is too large to be a description`);
    return joined(extract(record, source));
  }
  throw new ArchiveRejected(`archive has no entry named "${entryName}"`);
}

const PAST_THE_END = 'archive central directory runs past the end of the file';

/** A name can have up to 255 characters, of up to three bytes each. */
const LONGEST_RECORD = CENTRAL_BYTES + 3 * 255;

/** Reads no more than the records can fill, whatever size the archive claims for its directory. */
const readDirectory = (source: Source, { directoryOffset, entryCount }: ReturnType<typeof readEndRecord>) =>
  bytesOf(source, directoryOffset, entryCount * LONGEST_RECORD, 'central directory');

function readEndRecord(source: Source) {
  if (source.size < EOCD_BYTES) throw new ArchiveRejected('archive is too small to be a ZIP file');
  const tailStart = Math.max(0, source.size - EOCD_BYTES - LONGEST_COMMENT);
  const tail = bytesOf(source, tailStart, source.size - tailStart, 'end-of-central-directory record');
  const at = findEocd(tail);
  const before = tail.subarray(Math.max(0, at - 20), at + 3);
  if (before.includes(u32(ZIP64_EOCD_LOCATOR_SIG)))
    throw new ArchiveRejected('archive uses ZIP64, which Orvane does not produce');
  return {
    offset: tailStart + at,
    entryCount: tail.readUInt16LE(at + 10),
    directorySize: tail.readUInt32LE(at + 12),
    directoryOffset: tail.readUInt32LE(at + 16),
  };
}

function findEocd(tail: Buffer): number {
  const at = tail.lastIndexOf(u32(EOCD_SIG), tail.length - EOCD_BYTES);
  if (at < 0) throw new ArchiveRejected('not a ZIP archive (no end-of-central-directory record)');
  return at;
}

/** A generator, so that a record is read only after the one before has passed all checks. */
function* centralRecords(directory: Buffer, count: number): Generator<CentralRecord> {
  let at = 0;
  for (let index = 0; index < count; index += 1) {
    if (at + CENTRAL_BYTES > directory.length || directory.readUInt32LE(at) !== CENTRAL_HEADER_SIG)
      throw new ArchiveRejected('archive central directory is malformed');
    const nameEnd = at + CENTRAL_BYTES + directory.readUInt16LE(at + 28);
    yield {
      name: directory.toString('utf8', at + CENTRAL_BYTES, nameEnd),
      method: directory.readUInt16LE(at + 10),
      crc: directory.readUInt32LE(at + 16),
      compressedSize: directory.readUInt32LE(at + 20),
      size: directory.readUInt32LE(at + 24),
      unixMode: directory.readUInt16LE(at + 40),
      localOffset: directory.readUInt32LE(at + 42),
    };
    at = nameEnd + directory.readUInt16LE(at + 30) + directory.readUInt16LE(at + 32);
  }
}

function assertPlainFile({ name, unixMode }: CentralRecord): void {
  if ((unixMode & S_IFMT) === S_IFLNK)
    throw new ArchiveRejected(`archive entry "${name}" is a symbolic link`);
  assertSafeEntryPath(name);
}

/**
 * Limits the sum of all sizes, because each small entry of a forged archive can claim to unpack to a huge file. The files of
 * a backup hardly shrink, so a real archive stays below the limit.
 */
function assertPlausible(declaredBytes: number, { size }: Source): void {
  if (declaredBytes > 2 * size + 64 * MIB)
    throw new ArchiveRejected('archive declares far more data than it can hold');
}

function* extract(record: CentralRecord, source: Source): Generator<Uint8Array> {
  const { name, localOffset } = record;
  const refuse = (what: string): never => {
    throw new ArchiveRejected(`archive entry "${name}" ${what}`);
  };
  const local = bytesOf(source, localOffset, LOCAL_BYTES, `local header of "${name}"`);
  if (local.length < LOCAL_BYTES || local.readUInt32LE(0) !== LOCAL_HEADER_SIG)
    refuse('has no valid local header');
  const nameLength = local.readUInt16LE(26);
  const localName = bytesOf(source, localOffset + LOCAL_BYTES, nameLength, `name of "${name}"`).toString();
  if (localName !== name)
    throw new ArchiveRejected(
      `archive entry name disagrees between central directory ("${name}") and local header ("${localName}")`,
    );
  const start = localOffset + LOCAL_BYTES + nameLength + local.readUInt16LE(28);
  if (start + record.compressedSize > source.size) refuse('runs past the end of the file');

  let size = 0;
  let crc = 0;
  for (const piece of unpack(record, start, source, refuse)) {
    size += piece.length;
    crc = crcOf(piece, crc);
    yield piece;
  }
  if (size !== record.size) refuse('has the wrong uncompressed length');
  if (crc !== record.crc) refuse('failed its CRC check');
}

function unpack(
  { name, method, size, compressedSize }: CentralRecord,
  start: number,
  source: Source,
  refuse: (what: string) => never,
): Iterable<Uint8Array> {
  if (method === METHOD_STORE) return source.read(start, compressedSize);
  if (method !== METHOD_DEFLATE) return refuse(`uses unsupported compression method ${method}`);
  const payload = bytesOf(source, start, compressedSize, `data of "${name}"`);
  try {
    return [inflateRawSync(payload, { maxOutputLength: Math.max(size, 1) })];
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ERR_BUFFER_TOO_LARGE'
      ? refuse('has the wrong uncompressed length')
      : refuse('could not be decompressed');
  }
}
