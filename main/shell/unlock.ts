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

/** What the database engine and the file system say in their own words is for the log; only they give codes. */
function reasonFor(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof Error && 'code' in error)) return message;
  console.error(`[db] could not be opened: ${message}`);
  return 'This computer could not open the file that holds your class data. Make sure that its disk is not full, then start the computer again. If Orvane still cannot open the file, it is damaged: restore from your newest backup.';
}
