import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { linkSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deflateRawSync } from 'node:zlib';
import { type BackupRequest, createBackup } from '../main/backup/archive';
import { openDatabase } from '../main/db/connection';
import { loadMigrations, migrate } from '../main/db/migrate';
import { inTransaction, sql } from '../main/db/sql';
import { writeAndSync } from '../main/disk';
import { type Figure, median } from './figure';

const MIB = 1024 * 1024;
const ATTACHMENTS = 90;
const ATTACHMENT_BYTES = 2 * MIB;
const DATABASE_BYTES = 20 * MIB;
const ROUNDS = 3;

/** The teacher waits for a backup whenever she quits. So it must take hardly longer than processing every byte once. */
export default function backup(): Figure[] {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
  try {
    return measure(folder);
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function measure(folder: string): Figure[] {
  const key = randomBytes(32);
  const sourcePath = join(folder, 'pellwick.sqlite3');
  fillDatabase(sourcePath, key);
  const blobDir = join(folder, 'blobs');
  mkdirSync(blobDir);
  const blobIds = Array.from({ length: ATTACHMENTS }, () => randomBytes(16).toString('hex'));
  for (const id of blobIds) writeFileSync(join(blobDir, `${id}.orvblob`), randomBytes(ATTACHMENT_BYTES));

  const request = { sourcePath, blobDir, blobIds, key, slotB: SLOT_B, appVersion: '1.0.7' };
  const files = [sourcePath, ...readdirSync(blobDir).map((name) => join(blobDir, name))];
  const touchOnce = () =>
    writeAndSync(
      join(folder, 'yardstick'),
      files.map((path) => {
        const data = readFileSync(path);
        createHash('sha256').update(data).digest();
        return deflateRawSync(data, { level: 9 });
      }),
    );
  return [
    {
      what: 'Back up 200 MB',
      value: median(ROUNDS, () => createBackup({ ...request, destinationDir: join(folder, randomUUID()) })),
      yardstick: { what: 'read, hash, deflate, write once', value: median(ROUNDS, touchOnce) },
      mark: { times: 1.5 },
    },
    ...fullCabinet(folder, request),
  ];
}

/** Measures a backup of ten films of 200 MB each. */
function fullCabinet(folder: string, request: Omit<BackupRequest, 'destinationDir'>): Figure[] {
  const blobDir = join(folder, 'films');
  mkdirSync(blobDir);
  const film = join(folder, 'film');
  writeFileSync(film, randomBytes(200 * MIB));
  const blobIds = Array.from({ length: 10 }, () => randomBytes(16).toString('hex'));
  for (const id of blobIds) linkSync(film, join(blobDir, `${id}.orvblob`));

  const before = performance.now();
  const memory = mostMemory(() =>
    createBackup({ ...request, blobDir, blobIds, destinationDir: join(folder, randomUUID()) }),
  );
  return [
    { what: 'Back up 2 GB', value: performance.now() - before },
    { what: 'Back up 2 GB: the most memory', value: memory, unit: 'MB', mark: { atMost: 500 } },
  ];
}

/** Returns the most memory that this process used during `work`, in MB. */
function mostMemory(work: () => void): number {
  // Resets the peak that `VmHWM` shows.
  writeFileSync('/proc/self/clear_refs', '5');
  work();
  return Number(/VmHWM:\s+(\d+)/.exec(readFileSync('/proc/self/status', 'utf8'))?.[1]) / 1024;
}

function fillDatabase(path: string, key: Uint8Array): void {
  const db = openDatabase(path, { key });
  migrate(db, loadMigrations('db/migrations'));
  const noteBytes = 2000;
  const insert = sql(
    db,
    'INSERT INTO student (id, first_name, last_name, notes_to_self, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)',
  );
  const now = '2026-09-01T08:00:00';
  inTransaction(db, () => {
    for (let written = 0; written < DATABASE_BYTES; written += noteBytes) {
      const note = randomBytes(noteBytes / 2).toString('hex');
      insert.run(randomUUID(), 'Ana', 'Alvarez', note, now, now);
    }
  });
  db.close();
}

const SLOT_B = {
  v: 1,
  kdf: 'argon2id',
  m: 65536,
  t: 3,
  p: 1,
  salt: `${'A'.repeat(22)}==`,
  nonce: 'A'.repeat(16),
  ct: 'A'.repeat(64),
} as const;
