import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BlobStore } from '../blobs/store';
import type { Db } from '../db/sql';
import { deleteRetrying, writeFileAtomic } from '../disk';
import { diskFault } from '../disk-faults';
import { whereFiled } from '../files';
import { state } from '../state';
import { BlobsMissing } from './archive';

/**
 * What was wrong with the last backup, until one goes well: most are made while nobody looks, and the one at quit has
 * no window left to tell. A file of its own, since the database travels in every archive. It names no child.
 */

const FILENAME = 'backup-trouble.json';
const MOST_NAMED = 3;

export interface Trouble {
  reason?: string;
  missing?: string[];
  damaged?: string[];
}

export function keepTrouble(trouble: Trouble | null): void {
  // A full disk is a frequent trouble, and takes no file that says so.
  state.backupTrouble = trouble;
  const path = state.paths && join(state.paths.dataDir, FILENAME);
  if (!path) return;
  try {
    if (trouble) writeFileAtomic(path, JSON.stringify(trouble));
    else deleteRetrying(path);
  } catch (error) {
    console.warn(`[backup] what went wrong could not be kept: ${(error as Error).message}`);
  }
}

export function troubleOf(error: unknown): Trouble {
  return error instanceof BlobsMissing ? { missing: error.blobIds } : { reason: reasonOf(error) };
}

function reasonOf(error: unknown): string {
  const { message, code } = error as Error & { code?: string };
  // Where a page is damaged, its rows can break any rule. The engine's own words are in the log.
  if (/^SQLITE_(CORRUPT|NOTADB|CONSTRAINT)/.test(code ?? ''))
    return 'The file that holds your class data is damaged in one place, so no whole backup can be made of it. Keep the backups that you have, and restore the newest one.';
  return diskFault(error) ?? message;
}

/** A finished sentence for the screen, or nothing when the last backup went well. */
export function backupTrouble(): string | null {
  const { db, blobs, paths, backupTrouble: sinceStart } = state;
  if (!db || !blobs || !paths) return null;
  try {
    const trouble = sinceStart === undefined ? readTrouble(join(paths.dataDir, FILENAME)) : sinceStart;
    return trouble && describeTrouble(trouble, db, blobs);
  } catch {
    return null;
  }
}

function readTrouble(path: string): Trouble | null {
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : null;
}

export function describeTrouble({ reason, missing, damaged }: Trouble, db: Db, blobs: BlobStore): string {
  const files = (ids: string[], fault: string) => {
    const named = whereFiled(db, blobs, ids.slice(0, MOST_NAMED));
    const more = ids.length > MOST_NAMED ? [`and ${ids.length - MOST_NAMED} more`] : [];
    const are = ids.length === 1 ? 'a file is' : `${ids.length} files are`;
    return `${are} ${fault} on this computer: ${[...named, ...more].join('; ')}.`;
  };
  if (missing) {
    const them = missing.length === 1 ? 'it' : 'them';
    return `The last backup was not written: ${files(missing, 'missing')} Remove ${them} on the Files screen, and backups go on. An older backup may still hold ${them}.`;
  }
  if (damaged) {
    const [it, one] = damaged.length === 1 ? ['it', 'the damaged one'] : ['them', 'the damaged ones'];
    return `The last backup was written, but ${files(damaged, 'damaged')} An older backup may still hold ${it} whole, so none is removed for now. Attach ${it} again if you can, and destroy ${one} on the Files screen.`;
  }
  return `The last backup was not written. ${reason}`;
}
