import { finishInterruptedRestore } from '../backup';
import {
  configExists,
  EncryptionUnavailable,
  readConfig,
  readRecoveryCardState,
  unlockWithSlotA,
} from '../keys';
import { block, requirePaths, requirePlatform, state } from '../state';
import { openLiveDatabase } from './live-database';

/** A refusal here is a blocked screen: the window has to open so that it can explain. */
export function unlock(): void {
  const { secureStorage } = requirePlatform();
  const { configPath } = requirePaths();
  try {
    finishInterruptedRestore();
    if (configExists(configPath)) {
      state.config = readConfig(configPath);
      state.masterKey = unlockWithSlotA(secureStorage, state.config);
      openLiveDatabase(state.masterKey);
      state.status = readRecoveryCardState(state.config).acknowledged ? 'ready' : 'first-run';
    } else {
      if (!secureStorage.isEncryptionAvailable()) throw new EncryptionUnavailable();
      state.status = 'first-run';
    }
  } catch (error) {
    const title =
      error instanceof EncryptionUnavailable
        ? 'Orvane cannot start on this computer'
        : 'Orvane could not open your data';
    block(title, reasonFor(error));
  }
}

/** What the database engine says in its own words is for the log. */
function reasonFor(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  const fromEngine = error instanceof Error && 'code' in error && String(error.code).startsWith('SQLITE_');
  if (!fromEngine) return message;
  console.error(`[db] could not be opened: ${message}`);
  return 'This computer could not read the file that holds your class data. Start the computer again. If Orvane still cannot open it, the file is damaged: restore from your newest backup.';
}
