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
    block(title, error instanceof Error ? error.message : String(error));
  }
}
