import type { AppStatus } from '#shared/shell/replies';
import type { Platform } from '../platform/types';
import type { BlobStore } from './blobs/store';
import type { Db } from './db/sql';
import type { KeyConfig } from './keys';
import type { AppPaths } from './paths';
import type { ConcealController } from './privacy/conceal';
import type { ClassifierDeps } from './security/destination';

export interface BackupTrouble {
  /** Why there is no backup. */
  reason?: string;
  /** Files without which there is none. */
  missing?: string[];
  /** Files that it carries as they are. */
  damaged?: string[];
  /** The backups that were in its folder before, when none of them is there any more. */
  away?: string[];
  /** The backup is there, and this computer's own disk would not take the record of it. */
  unrecorded?: boolean;
}

export interface AppState {
  status: AppStatus;
  blockedTitle?: string;
  blockedReason?: string;
  /** The desktop the program runs on: dialogs, windows, printers, secure storage. A test puts a stand-in here. */
  platform?: Platform;
  paths?: AppPaths;
  classifier?: ClassifierDeps;
  config?: KeyConfig;
  masterKey?: Uint8Array;
  /** So it was at the start. Asked again, the desktop's key store would put up its password question once more. */
  hasNoKeyStore?: boolean;
  db?: Db;
  blobs?: BlobStore;
  /** What was wrong with the last backup since the start, or null when it went well. */
  backupTrouble?: BackupTrouble | null;
  /** The privacy cover. */
  conceal?: ConcealController;
}

/** The one record of how the program stands. It has a module of its own so that no store imports the start-up code. */
export const state: AppState = { status: 'starting' };

export function requireDb(): Db {
  if (!state.db) throw new Error('Orvane is not unlocked yet.');
  return state.db;
}

export function requireBlobs(): BlobStore {
  if (!state.blobs) throw new Error('the attachment store is not open');
  return state.blobs;
}

/** Refuses when the data folder itself was refused at start-up: then there is nowhere to write. */
export function requirePaths(): AppPaths {
  if (!state.paths) throw new Error('Orvane has no folder for your data on this computer.');
  return state.paths;
}

export function requirePlatform(): Platform {
  if (!state.platform) throw new Error('Orvane has not started yet.');
  return state.platform;
}

/** The program goes on running, so that its window can say why it cannot work. */
export function block(title: string, reason: string): void {
  Object.assign(state, {
    status: 'blocked',
    blockedTitle: title,
    blockedReason: reason,
  } satisfies Partial<AppState>);
}
