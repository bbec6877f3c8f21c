import type { AppStatusReply } from '#shared/shell/replies';
import { backupTrouble } from '../backup';
import { userVersion } from '../db/connection';
import { readRecoveryCardState } from '../keys';
import { requirePlatform, state } from '../state';
import { hasLostItsKey } from './unlock';

/** Works in every state, so that a blocked program can always show the reason. */
export function appStatus(): AppStatusReply {
  const { status, blockedTitle, blockedReason, config, db, paths, conceal } = state;
  return {
    status,
    ...(status === 'blocked' && { blockedTitle, blockedReason }),
    opensWithPassphrase: hasLostItsKey(),
    appVersion: requirePlatform().app.version,
    dataDir: paths?.dataDir ?? null,
    schemaVersion: db ? userVersion(db) : null,
    backupTrouble: backupTrouble(),
    concealed: conceal?.isConcealed ?? false,
    firstRun:
      status === 'first-run'
        ? {
            step: config ? 'recovery-card' : 'details',
            issuedAt: config?.recoveryCardIssuedAt ?? null,
            ...readRecoveryCardState(config),
          }
        : null,
  };
}
