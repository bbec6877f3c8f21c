export { keepForGood } from './ledger';
export { keepNewestBackup } from './list';
export { MigrationStoppedSafely, preMigrationBackup } from './pre-migration';
export { runBackup } from './run';
export { finishInterruptedRestore, moveLiveDataAside } from './swap';
export { backupTrouble } from './trouble';
