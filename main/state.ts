import type { BlobStore } from './blobs/store';
import type { Db } from './db/sql';
import type { KeyConfig } from './keys';
import type { AppPaths } from './paths';
import type { ClassifierDeps } from './security/destination';

export type AppStatus = 'starting' | 'first-run' | 'ready' | 'blocked';

export interface AppState {
  status: AppStatus;
  blockedTitle?: string;
  blockedReason?: string;
  paths?: AppPaths;
  classifier?: ClassifierDeps;
  config?: KeyConfig;
  masterKey?: Uint8Array;
  db?: Db;
  blobs?: BlobStore;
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
