import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { BlobStore } from '../main/blobs/store';
import { openDatabase } from '../main/db/connection';
import { loadMigrations, migrate } from '../main/db/migrate';
import type { Db } from '../main/db/sql';
import { state } from '../main/state';
import { setClock } from './clock';
import { fillWithSample, nowIn, type SampleOptions } from './fill';

const KEY = new Uint8Array(32).fill(7);
/** The folders with the code that makes a sample. When it changes, a new sample is made. */
const SOURCES = ['db', 'main', 'sample', 'shared'];
const KEPT = 'node_modules/.cache/sample';

/**
 * Opens a copy of the sample, encrypted and in a temporary folder, as the program's database. Also sets the clock of this
 * process to the time in the sample. `close` deletes the copy and sets the clock right again.
 */
export function openSample(options: SampleOptions = {}): { db: Db; close: () => void } {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-sample-'));
  cpSync(keptSample(options), folder, { recursive: true });
  const db = openIn(folder);
  setClock(nowIn(options.size));
  const close = () => {
    setClock();
    db.close();
    rmSync(folder, { recursive: true });
  };
  return { db, close };
}

function openIn(folder: string): Db {
  const db = openDatabase(join(folder, 'sample.sqlite3'), { key: KEY });
  const blobs = new BlobStore(join(folder, 'blobs'), join(folder, 'open'), KEY, db);
  Object.assign(state, { db, blobs, status: 'ready' } satisfies Partial<typeof state>);
  return db;
}

/** Returns the folder of a finished sample. Making six full classes takes seconds, so it is made once and then copied. */
function keptSample({ size = 'looking', years = 1 }: SampleOptions): string {
  const made = sourcesDigest();
  const kept = join(KEPT, `${made}-${size}-${years}`);
  if (existsSync(kept)) return kept;

  mkdirSync(KEPT, { recursive: true });
  for (const old of readdirSync(KEPT))
    if (!old.startsWith(made) && !old.startsWith('making'))
      rmSync(join(KEPT, old), { recursive: true, force: true });
  const making = mkdtempSync(join(KEPT, 'making-'));
  const db = openIn(making);
  migrate(db, loadMigrations('db/migrations'));
  fillWithSample({ size, years });
  db.close();
  // Another process may have finished the same sample first.
  if (existsSync(kept)) rmSync(making, { recursive: true });
  else renameSync(making, kept);
  return kept;
}

function sourcesDigest(): string {
  const digest = createHash('sha256');
  for (const folder of SOURCES)
    for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' }).toSorted())
      if (/(?<!\.test)\.(ts|sql)$/.test(file)) digest.update(readFileSync(join(folder, file)));
  return digest.digest('hex').slice(0, 16);
}
