import type { RestoreOutcome, RestorePreviewView, SealedElsewhere } from '../backup/replies';

export type AppStatus = 'starting' | 'first-run' | 'ready' | 'blocked';

/** What is known about the recovery card of the passphrase in force. */
export interface RecoveryCardState {
  printed: boolean;
  printedAt: string | null;
  saved: boolean;
  savedAt: string | null;
  /** Printed or saved. */
  exists: boolean;
  /** The teacher has passed the card step of first run. */
  acknowledged: boolean;
}

export interface FirstRunState extends RecoveryCardState {
  /** Where first run goes on: once the keys are made, a second passphrase would lock the data of the first. */
  step: 'details' | 'recovery-card';
  issuedAt: string | null;
}

export interface AppStatusReply {
  status: AppStatus;
  blockedTitle?: string;
  blockedReason?: string;
  /** The data is here, but this computer has lost its key to it. The recovery passphrase still opens it. */
  opensWithPassphrase: boolean;
  appVersion: string;
  /** Null when the data folder was refused. */
  dataDir: string | null;
  /** Null while no database is open. */
  schemaVersion: number | null;
  /** The privacy cover is up. */
  concealed: boolean;
  /** What was wrong with the last backup, as a finished sentence. */
  backupTrouble: string | null;
  /** Null in every other status. */
  firstRun: FirstRunState | null;
}

export interface SettingsReply {
  settings: Record<string, unknown>;
  dataDir: string | null;
  /** What the privacy cover goes by at this moment. */
  conceal: { enabled: boolean; idleSeconds: number } | null;
  recoveryCard: RecoveryCardState;
  /** Whoever can read this computer's disk can read the data, because the account's key store has no password. */
  keyReadable: boolean;
}

/** What a file or folder dialog answers. */
export type ChosenPath = { canceled: true } | { canceled: false; path: string };

export interface ShellReplies {
  'app:status': AppStatusReply;
  'app:unlock': { status: AppStatus };
  'firstrun:create': { recoveryCardIssuedAt: string };
  'firstrun:acknowledge-card': {
    status: AppStatus;
    recoveryCardPrinted?: boolean;
    recoveryCardSaved?: boolean;
  };
  'settings:read': SettingsReply;
  'settings:write': { ok: true };
  'settings:choose-backup-file': ChosenPath;
  'settings:choose-folder': ChosenPath;
  'restore:inspect': RestorePreviewView | SealedElsewhere;
  'restore:apply': RestoreOutcome;
  'print:printers': { printers: { name: string; displayName: string }[] };
  'privacy:conceal': { concealed: true };
  'privacy:reveal': { concealed: false };
}
