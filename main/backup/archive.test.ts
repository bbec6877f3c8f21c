import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { classroom, TEST_KEY, testDatabase } from '../db/testing';
import type { SlotBObject } from '../keys/slot-b';
import { type BackupRequest, createBackup, listArchives, verifyArchive, verifyArchiveFile } from './archive';
import {
  archiveFilename,
  type BackupManifest,
  digest,
  formatCreatedAt,
  parseArchiveFilename,
  parseManifest,
  serializeManifest,
  validateManifest,
} from './manifest';
import { inMemory, unzip, zip } from './testing/archive';
import { joined } from './zip';

const SLOT_B: SlotBObject = {
  v: 1,
  kdf: 'argon2id',
  m: 65536,
  t: 3,
  p: 1,
  salt: `${'A'.repeat(22)}==`,
  nonce: 'A'.repeat(16),
  ct: 'A'.repeat(64),
};
const HERE = 'ab'.repeat(16);
const GONE = 'cd'.repeat(16);
const blob = (id: string) => `blobs/${id}.orvblob`;

describe('making a backup', () => {
  let folder: string;
  let request: BackupRequest;

  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'orvane-backup-'));
    const blobDir = join(folder, 'blobs');
    mkdirSync(blobDir);
    writeFileSync(join(blobDir, `${HERE}.orvblob`), 'sealed');
    const db = testDatabase();
    classroom(db);
    request = {
      sourcePath: db.name,
      blobDir,
      blobIds: [HERE],
      optionalBlobIds: [GONE],
      destinationDir: join(folder, 'stick', 'backups'),
      key: TEST_KEY,
      slotB: SLOT_B,
      appVersion: '1.0.7',
      now: new Date('2026-09-16T23:59:59.700Z'),
      randomSuffix: '3fa9',
    };
  });
  afterEach(() => rmSync(folder, { recursive: true, force: true }));

  it('publishes one archive that describes all it carries, and leaves nothing beside it', () => {
    // The work folder of a backup that was killed more than an hour ago.
    mkdirSync(join(request.destinationDir, `.orvbak-work-ab12-${Date.UTC(2026, 8, 16, 22)}`), {
      recursive: true,
    });
    const written = createBackup(request);
    expect(written.filename).toMatch(/^Orvane-20260916-235959Z-schema\d{3}-3fa9\.orvbak$/);
    expect(written.absentOptionalBlobs).toEqual([GONE]);
    expect(readdirSync(request.destinationDir)).toEqual([written.filename]);
    const { manifest, entries } = verifyArchiveFile(written.path);
    expect(entries.map((entry) => entry.path)).toEqual(['db.sqlite3enc', blob(HERE)]);
    expect(manifest.files.map((file) => file.path)).toEqual([blob(HERE), 'db.sqlite3enc']);
    expect(manifest.createdAt).toBe('2026-09-16T23:59:59Z');
  });

  it.each<[string, (request: BackupRequest) => Partial<BackupRequest>, string]>([
    [
      'an attachment is missing',
      () => ({ blobIds: [GONE] }),
      `blob ${GONE} is referenced by the database but its file is missing. The backup was not written.`,
    ],
    ['an id is malformed', () => ({ blobIds: ['AB'.repeat(16)] }), 'refusing to back up a malformed blob id'],
    ['the version is no version', () => ({ appVersion: '1.0.7-beta' }), 'must be semver'],
    ['the key is another', () => ({ key: new Uint8Array(32) }), 'not a database'],
    ['the data is gone', ({ blobDir }) => ({ sourcePath: join(blobDir, 'none') }), 'does not exist'],
  ])('publishes nothing when %s', (_what, change, message) => {
    expect(() => createBackup({ ...request, ...change(request) })).toThrow(message);
    expect(readdirSync(request.destinationDir)).toEqual([]);
  });

  it('calls a write-protected stick what it is, not absent', (test) => {
    const stick = join(folder, 'stick');
    mkdirSync(stick);
    const isMounted = spawnSync('mount', ['-t', 'tmpfs', '-o', 'ro', 'tmpfs', stick]).status === 0;
    test.skip(!isMounted, 'only root can make a disk read-only');
    try {
      for (const destinationDir of [stick, request.destinationDir])
        expect(() => createBackup({ ...request, destinationDir })).toThrow('EROFS');
    } finally {
      spawnSync('umount', [stick]);
    }
  });

  it('never writes over an archive', () => {
    const first = createBackup(request);
    writeFileSync(first.path, 'precious');
    expect(() => createBackup(request)).toThrow(`${first.filename} already exists — refusing to overwrite`);
    expect(readFileSync(first.path, 'utf8')).toBe('precious');
  });

  it('lists the archives of a folder by their names, newest first', () => {
    const { path } = createBackup(request);
    const older = 'Pellwick-20260101-000000Z-schema007-0000.orvbak';
    const damaged = 'Orvane-20260601-000000Z-schema7-0000.orvbak';
    writeFileSync(join(request.destinationDir, older), readFileSync(path));
    for (const name of [damaged, 'copy.orvbak', 'notes.txt'])
      writeFileSync(join(request.destinationDir, name), 'x');
    expect(
      listArchives(request.destinationDir).map(({ schemaVersion, slotBSalt }) => [schemaVersion, slotBSalt]),
    ).toEqual([
      [parseArchiveFilename(path.split('/').at(-1) ?? '')?.schemaVersion, SLOT_B.salt],
      [7, undefined],
      [7, SLOT_B.salt],
    ]);
    expect(listArchives(join(folder, 'unplugged'))).toEqual([]);
  });
});

describe('a damaged archive', () => {
  const data = Buffer.from('sealed database');
  const files = [
    { path: blob(HERE), ...digest([data]) },
    { path: 'db.sqlite3enc', ...digest([data]) },
  ];
  const manifest: BackupManifest = {
    v: 1,
    appVersion: '1.0.7',
    schemaVersion: 30,
    createdAt: '2026-09-16T14:25:30Z',
    slotB: SLOT_B,
    files,
  };
  const description = { path: 'manifest.json', data: serializeManifest(manifest) };
  const [sealedBlob, database] = files.map(({ path }) => ({ path, data }));
  const whole = zip([description, database as never, sealedBlob as never]);
  const verify = (archive: Uint8Array) => verifyArchive(inMemory(archive));
  const flat = (archive: Uint8Array) =>
    JSON.stringify(verify(archive).entries.map((entry) => [entry.path, [...joined(entry.contents())]]));

  it('is refused, or gives back exactly what was saved, whichever byte was changed', () => {
    const saved = flat(whole);
    let refused = 0;
    for (let at = 0; at < whole.length; at += 1) {
      const flipped = Buffer.from(whole);
      flipped.writeUInt8(flipped.readUInt8(at) ^ 1, at);
      try {
        if (flat(flipped) !== saved) throw new RangeError(`byte ${at} went unnoticed`);
      } catch (error) {
        if (error instanceof RangeError) throw error;
        refused += 1;
      }
    }
    expect(refused).toBeGreaterThan(whole.length / 2);
  });

  it('is refused wherever it was cut', () => {
    for (let length = 0; length < whole.length; length += 1)
      expect(() => verify(whole.subarray(0, length)), `${length} bytes`).toThrow();
  });

  it.each([
    [[database], 'archive has no manifest.json'],
    [[description, database], `missing from the archive: ${blob(HERE)}`],
    [[description, database, sealedBlob, { path: 'notes.txt', data }], 'present but not listed: notes.txt'],
    [
      [description, { ...database, data: Buffer.concat([data, data]) }, sealedBlob],
      'content does not match its hash: db.sqlite3enc; wrong size: db.sqlite3enc',
    ],
  ])('is refused when its contents are not the ones it describes: %#', (entries, message) => {
    expect(() => verify(zip(entries as never))).toThrow(message);
  });

  it.each<[Record<string, unknown>, string]>([
    [{ comment: '' }, 'manifest has unexpected field(s): comment'],
    [{ files: undefined }, 'manifest is missing required field "files"'],
    [{ v: 256 }, 'manifest "v" must be an integer in 1..255'],
    [{ appVersion: '1.0' }, 'manifest "appVersion" must be semver MAJOR.MINOR.PATCH'],
    [{ schemaVersion: 0 }, 'manifest "schemaVersion" must be an integer in 1..65535'],
    [{ createdAt: '2026-09-16T14:25:30+00:00' }, 'must be RFC 3339 UTC with Z'],
    [{ createdAt: '2026-02-30T10:00:00Z' }, 'is not a real instant: 2026-02-30T10:00:00Z'],
    [{ slotB: { ...SLOT_B, m: 1 } }, 'manifest "slotB" is invalid: slot B: unexpected memory cost'],
    [{ files: {} }, 'manifest "files" must be an array'],
    [{ files: [{ ...files[0], mode: 1 }] }, 'manifest file entry has unexpected field(s): mode'],
    [
      { files: [{ ...files[0], path: '../config.json' }] },
      'manifest file path "../config.json" matches neither',
    ],
    [{ files: [{ ...files[0], sha256: 'AB' }] }, 'has a malformed sha256'],
    [{ files: [{ ...files[0], bytes: -1 }] }, 'has a malformed byte count'],
    [{ files: [files[1], files[1]] }, 'manifest lists "db.sqlite3enc" more than once'],
    [
      { files: [files[1], files[0]] },
      `not sorted ascending by path ("db.sqlite3enc" before "${blob(HERE)}")`,
    ],
  ])('is refused when its description is wrong: %j', (change, message) => {
    expect(() => validateManifest({ ...manifest, ...change })).toThrow(message);
  });

  it('may describe itself in any layout, but not behind a byte-order mark', () => {
    const text = JSON.stringify(manifest, null, 2);
    expect(parseManifest(Buffer.from(text))).toEqual(manifest);
    expect(() => parseManifest(Buffer.from(`\ufeff${text}`))).toThrow('byte-order mark');
    expect(unzip(whole)).toHaveLength(3);
  });
});

it.each([
  ['Orvane-20260230-142530Z-schema030-3fa9.orvbak'],
  ['Orvane-20260916-246060Z-schema030-3fa9.orvbak'],
  ['Orvane-20260916-142530Z-schema030-3FA9.orvbak'],
  ['Orvane-20260916-142530-schema030-3fa9.orvbak'],
  ['Orvane-20260916-142530Z-schema030-3fa9.orvbak.part'],
])('takes %s for no archive', (name) => {
  expect(parseArchiveFilename(name)).toBeUndefined();
});

it('names an archive so that its name reads back', () => {
  const startedAt = new Date('2026-09-16T14:25:30.999Z');
  for (const schemaVersion of [7, 1234]) {
    const parts = parseArchiveFilename(archiveFilename(startedAt, schemaVersion, '3fa9'));
    expect(parts).toMatchObject({ schemaVersion, suffix: '3fa9' });
    expect(parts && formatCreatedAt(parts.createdAt)).toBe('2026-09-16T14:25:30Z');
  }
});
