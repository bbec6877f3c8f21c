import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, it } from 'vitest';
import { unzip, zip } from './testing/archive';
import {
  type ArchiveEntry,
  ArchiveRejected,
  assertSafeEntryPath,
  onDisk,
  readZip,
  readZipEntryFromFile,
} from './zip';

const folder = mkdtempSync(join(tmpdir(), 'orvane-zip-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const entry = (path: string, data: string | Uint8Array = path): ArchiveEntry => ({
  path,
  data: Buffer.from(data),
});
const contents = (archive: Uint8Array) =>
  unzip(archive).map(({ path, data }) => [path, Buffer.from(data).toString('latin1')]);

/**
 * Returns a copy of the archive with some bytes replaced. `offset` is counted from `where`: the first directory record, the
 * first entry or the end record.
 */
function changed(
  archive: Buffer,
  where: 'directory' | 'entry' | 'end',
  offset: number,
  bytes: number[],
): Buffer {
  const copy = Buffer.from(archive);
  const end = copy.length - 22;
  const start = { directory: copy.readUInt32LE(end + 16), entry: 0, end }[where];
  copy.set(bytes, start + offset);
  return copy;
}

function asFile(archive: Uint8Array): string {
  const path = join(folder, 'archive.zip');
  writeFileSync(path, archive);
  return path;
}

it('writes archives that it reads back, that any unzip accepts, and that are the same every time', () => {
  const noise = randomBytes(5000);
  const entries = [
    entry('manifest.json', 'a'.repeat(10_000)),
    entry('db', noise),
    entry('blobs//é', noise),
    entry('empty', ''),
  ];
  const archive = zip(entries);
  expect(contents(archive)).toEqual(
    entries.map(({ path, data }) => [path, Buffer.from(data).toString('latin1')]),
  );
  expect(zip(entries).equals(archive)).toBe(true);
  expect(archive.length).toBeLessThan(10_700);
  const path = asFile(archive);
  expect(execFileSync('unzip', ['-t', path]).toString()).toContain('No errors detected');
  expect(Buffer.from(readZipEntryFromFile(path, 'blobs//é')).equals(noise)).toBe(true);
});

it.each([
  ['', 'an entry with an empty name'],
  ['a'.repeat(256), `name is too long: ${'a'.repeat(40)}…`],
  ['a\\b', 'contains a backslash'],
  ['/etc/passwd', 'is an absolute path'],
  ['c:x', 'is a drive-letter path'],
  ['a/../b', 'contains a ".." segment'],
  ['a/./b', 'contains a "." segment'],
  ['a/', 'is a directory entry'],
  ['a\tb', 'contains a control character'],
])('refuses the name %j', (name, message) => {
  expect(() => assertSafeEntryPath(name)).toThrow(message);
  expect(() => zip([entry(name)])).toThrow(ArchiveRejected);
});

describe('an archive from outside', () => {
  const two = zip([entry('AAAA', 'x'.repeat(100)), entry('aaab', 'data')]);
  const renamedSecond = (name: string) =>
    Buffer.from(two.toString('latin1').replaceAll('aaab', name), 'latin1');
  const locator = Buffer.concat([
    two.subarray(0, -22),
    Buffer.from('504b0607', 'hex'),
    Buffer.alloc(16),
    two.subarray(-22),
  ]);

  it.each<[string, Uint8Array, string]>([
    ['is too small', Buffer.alloc(21), 'archive is too small to be a ZIP file'],
    ['is no ZIP', Buffer.alloc(500), 'not a ZIP archive (no end-of-central-directory record)'],
    ['uses ZIP64', locator, 'archive uses ZIP64, which Orvane does not produce'],
    ['has its directory outside', changed(two, 'end', 16, [255, 255]), 'central directory runs past the end'],
    ['has a broken directory', changed(two, 'directory', 0, [0]), 'central directory is malformed'],
    ['holds a link', changed(two, 'directory', 40, [0xff, 0xa1]), '"AAAA" is a symbolic link'],
    ['holds a name twice', renamedSecond('AAAA'), 'duplicate entry name "AAAA"'],
    ['holds a name in two spellings', renamedSecond('aaaa'), 'differing only by case: "AAAA" and "aaaa"'],
    ['lacks an entry', changed(two, 'entry', 0, [0]), '"AAAA" has no valid local header'],
    [
      'names an entry twice over',
      changed(two, 'entry', 30, [66]),
      'central directory ("AAAA") and local header ("BAAA")',
    ],
    ['points past its end', changed(two, 'directory', 20, [0, 0, 1]), '"AAAA" runs past the end of the file'],
    ['cannot be inflated', changed(two, 'entry', 34, [0xff]), '"AAAA" could not be decompressed'],
    [
      'is packed another way',
      changed(two, 'directory', 10, [12]),
      '"AAAA" uses unsupported compression method 12',
    ],
    [
      'holds less than it says',
      changed(two, 'directory', 24, [101]),
      '"AAAA" has the wrong uncompressed length',
    ],
    [
      'holds more than it says',
      changed(two, 'directory', 24, [0]),
      '"AAAA" has the wrong uncompressed length',
    ],
    ['is a bomb', changed(two, 'directory', 24, [0, 0, 0, 128]), 'declares far more data than it can hold'],
    ['has another checksum', changed(two, 'directory', 16, [0, 0, 0, 0]), '"AAAA" failed its CRC check'],
  ])('is refused when it %s', (_what, archive, message) => {
    expect(() => unzip(archive)).toThrow(ArchiveRejected);
    expect(() => unzip(archive)).toThrow(message);
  });

  it('may carry a comment', () => {
    const end = Buffer.from(two);
    expect(contents(Buffer.concat([end, Buffer.alloc(65_535)]))).toHaveLength(2);
    expect(() => unzip(Buffer.concat([end, Buffer.alloc(65_536)]))).toThrow('not a ZIP archive');
  });

  it('gives one entry without a look at the others, and with every check of its own', () => {
    expect(Buffer.from(readZipEntryFromFile(asFile(renamedSecond('aaaa')), 'aaaa')).toString()).toBe('data');
    expect(() => readZipEntryFromFile(asFile(two), 'none')).toThrow('archive has no entry named "none"');
    for (const [offset, bytes, message] of [
      [16, [0, 0, 0, 0], 'failed its CRC check'],
      [20, [0, 0, 0, 128], 'is too large to be a description'],
      [24, [0, 0, 0, 128], 'is too large to be a description'],
    ] as const) {
      const archive = asFile(changed(two, 'directory', offset, [...bytes]));
      expect(() => readZipEntryFromFile(archive, 'AAAA')).toThrow(message);
    }
  });

  it('has no more of its directory read than its entries can fill', () => {
    const path = join(folder, 'huge.zip');
    const hole = 3 * 1024 ** 3;
    const end = Buffer.from(two.subarray(-22));
    end.writeUInt32LE(hole, 12);
    end.writeUInt32LE(0, 16);
    writeFileSync(path, '');
    truncateSync(path, hole);
    appendFileSync(path, end);
    const before = process.resourceUsage().maxRSS;
    expect(() => readZipEntryFromFile(path, 'AAAA')).toThrow('central directory is malformed');
    expect(() => [...readZip(onDisk(path))]).toThrow('central directory is malformed');
    expect(process.resourceUsage().maxRSS - before).toBeLessThan(100 * 1024);
  });
});

it('refuses to write two names that one disk could take for the same', () => {
  expect(() => zip([entry('Blob'), entry('blob')])).toThrow('refusing to write duplicate entry name "blob"');
});
