import { refreshStatistics } from './shell/live-database';
import { backUp } from './start';
import { state } from './state';

/** Whatever fails on the way out, the decrypted files go and the database is closed. */
export function shutDown(): void {
  if (state.status === 'ready') backUp('quit backup failed:');
  const { blobs, db } = state;
  try {
    blobs?.wipeSessionTemp();
  } catch (error) {
    console.error('[blobs] files opened for viewing could not be removed:', error);
  }
  if (!db) return;
  refreshStatistics(db);
  delete state.db;
  db.close();
}
