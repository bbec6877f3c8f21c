import type { RestoreOutcome, RestorePreviewView, SealedElsewhere } from '../backup/replies';

export type AppStatus = 'starting' | 'first-run' | 'ready' | 'blocked';

/** The recovery card of the current passphrase. */
export interface RecoveryCardState {
  printed: boolean;
  printedAt: string | null;
  saved: boolean;
  savedAt: string | null;
  /** True if the card was printed or saved. */
  exists: boolean;
  /** True if the teacher has finished the first-run step about the recovery card. She can do so without making a card. */
  acknowledged: boolean;
}

export interface FirstRunState extends RecoveryCardState {
  /**
   * The step at which first run goes on. When the keys exist, this is never `details` again: a second passphrase would make
   * new keys, which could not open the existing data.
   */
  step: 'details' | 'recovery-card';
  issuedAt: string | null;
}

export interface AppStatusReply {
  status: AppStatus;
  blockedTitle?: string;
  blockedReason?: string;
  /** True if this computer has lost the key to its data. The recovery passphrase still opens the data. */
  opensWithPassphrase: boolean;
  appVersion: string;
  /** Null if the data folder was refused at the start. */
  dataDir: string | null;
  /** Null while no database is open. */
  schemaVersion: number | null;
  /** True while the privacy cover hides the screen. */
  concealed: boolean;
  /** Says what was wrong with the last backup, in sentences for the screen. Null if all is well. */
  backupTrouble: string | null;
  /** Null unless `status` is "first-run". */
  firstRun: FirstRunState | null;
}

export interface SettingsReply {
  settings: Record<string, unknown>;
  dataDir: string | null;
  /** The settings that the privacy cover uses at this moment. */
  conceal: { enabled: boolean; idleSeconds: number } | null;
  recoveryCard: RecoveryCardState;
  /** True if the account's key store has no password. Then anybody who can read this computer's disk can read the data. */
  keyReadable: boolean;
}

/** The result of a file or folder dialog. */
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
