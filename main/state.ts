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
  /** The ids of missing files. Because of them there is no backup. */
  missing?: string[];
  /** The ids of damaged files, which the backup contains as they are. */
  damaged?: string[];
  /** The paths of the earlier backups, if none of them is in the backup folder any more. */
  away?: string[];
  /** True if the backup was written, but could not be recorded on this computer's own disk. */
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
  /** True if the key store was unavailable at the start. If asked again, it would show its password question once more. */
  hasNoKeyStore?: boolean;
  db?: Db;
  blobs?: BlobStore;
  /** What was wrong with the last backup since the start, or null when it went well. */
  backupTrouble?: BackupTrouble | null;
  /** The privacy cover. */
  conceal?: ConcealController;
}

/** The state of the whole program. It is in a module of its own so that no store imports the start-up code. */
export const state: AppState = { status: 'starting' };

export function requireDb(): Db {
  if (!state.db) throw new Error('Orvane is not unlocked yet.');
  return state.db;
}

export function requireBlobs(): BlobStore {
  if (!state.blobs) throw new Error('the attachment store is not open');
  return state.blobs;
}

/** Throws if the data folder was refused at the start: then there is nowhere to write. */
export function requirePaths(): AppPaths {
  if (!state.paths) throw new Error('Orvane has no folder for your data on this computer.');
  return state.paths;
}

export function requirePlatform(): Platform {
  if (!state.platform) throw new Error('Orvane has not started yet.');
  return state.platform;
}

/** Blocks the program, which keeps running so that its window can show the reason. */
export function block(title: string, reason: string): void {
  Object.assign(state, {
    status: 'blocked',
    blockedTitle: title,
    blockedReason: reason,
  } satisfies Partial<AppState>);
}
