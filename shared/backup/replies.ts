/** What main answers on the backup channels. */
export interface BackupReplies {
  'backup:now': BackupRunResult;
  'backup:list': BackupListView;
  'settings:change-passphrase': PassphraseChangeOutcome;
}

/** Either nothing was written, and `skipped` says why, or an archive was published. */
export type BackupRunResult =
  | { skipped: string }
  | {
      /** The new archive's file name. */
      published: string;
      pruned: string[];
      /** Removed attachments whose files are no longer on this computer. */
      removedFilesNotCarried: number;
      /** Archives in the folder that this installation has no record of writing. */
      notOurs: number;
    };

export interface ArchiveRow {
  filename: string;
  /** A UTC instant, as are all archive times. */
  createdAt: string;
  bytes: number;
  schemaVersion: number;
  /** Which recovery passphrase opens it; unknown when the archive cannot describe itself. */
  opensWith: 'current' | 'earlier' | 'unknown';
  /** Until when it is kept for an earlier recovery card. */
  keptUntil: string | null;
  /** Whether automatic removal ever considers it. */
  underRetention: boolean;
}

export interface BackupListView {
  folder: string | null;
  archives: ArchiveRow[];
  /** Backups made before updates while no backup folder could be reached. */
  fallback: { folder: string; archives: ArchiveRow[] } | null;
}

export interface RestorePreviewView {
  createdAt: string;
  appVersion: string;
  schemaVersion: number;
  fileCount: number;
  totalBytes: number;
  /** Null when the records are in a shape that this version does not read. */
  students: number | null;
  schoolYears: number | null;
  willKeepACopy: boolean;
}

/** The key on this computer does not open it. Its recovery passphrase does. */
export interface SealedElsewhere {
  needsItsPassphrase: true;
}

export interface RestoreOutcome {
  restoredFiles: number;
  /** Attachments that were damaged in the backup already. */
  damagedBlobs: string[];
  /** Where the data that was here before went. */
  safetyCopyPath: string | null;
  verifiedRows: { students: number; years: number; schemaVersion: number };
  keyPersisted: boolean;
  status: 'ready' | 'blocked';
  /** The backup folder of the computer the archive came from. It is not used here. */
  inheritedBackupFolder: string | null;
}

export interface PassphraseChangeOutcome {
  recoveryCardIssuedAt: string;
  backup: BackupRunResult;
  /** How many archives on hand only an earlier passphrase opens. Null when that could not be counted. */
  oldPassphraseBackups: number | null;
  keepOldCardUntil: string | null;
  guidance: string | null;
}
