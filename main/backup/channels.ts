import type { BackupReplies } from '#shared/backup/replies';
import type { Handlers } from '#shared/ipc/contract';
import { listBackups } from './list';
import { changeRecoveryPassphrase } from './passphrase';
import { applyRestore, previewRestore } from './restore-requests';
import { runBackup } from './run';

export const backupChannels = {
  'backup:now': runBackup,
  'backup:list': listBackups,
  'restore:inspect': previewRestore,
  'restore:apply': applyRestore,
  'settings:change-passphrase': changeRecoveryPassphrase,
} satisfies Handlers<keyof BackupReplies>;
