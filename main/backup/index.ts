export { MigrationStoppedSafely, preMigrationBackup } from './pre-migration';
export { runBackup } from './run';
export { finishInterruptedRestore, moveLiveDataAside } from './swap';
