import type { AppStatusReply } from '#shared/shell/replies';
import { userVersion } from '../db/connection';
import { readRecoveryCardState } from '../keys';
import { requirePlatform, state } from '../state';

/** Answers at any time, so that a blocked program can always say why. */
export function appStatus(): AppStatusReply {
  const { status, blockedTitle, blockedReason, config, db, paths, conceal } = state;
  return {
    status,
    ...(status === 'blocked' && { blockedTitle, blockedReason }),
    appVersion: requirePlatform().app.version,
    dataDir: paths?.dataDir ?? null,
    schemaVersion: db ? userVersion(db) : null,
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
