export { keepForGood } from './ledger';
export { keepNewestBackup } from './list';
export type { BackupManifest } from './manifest';

export { preMigrationBackup } from './pre-migration';
export { type InspectedArchive, inspectArchive, performRestore, RestoreRefused } from './restore';
export { interruptBackup, runBackup, runBackupBetweenCalls } from './run';
export { finishInterruptedRestore, hasLiveData, moveLiveDataAside } from './swap';
export { backupTrouble, keepTrouble } from './trouble';
