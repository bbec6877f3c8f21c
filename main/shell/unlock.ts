import type { AppStatus } from '#shared/shell/replies';
import { finishInterruptedRestore } from '../backup';
import { DISK_FULL, isAlmostFull } from '../disk-faults';
import { changeKeysAlone, updateKeyConfig } from '../key-file';
import {
  assertSlotAOpens,
  configExists,
  EncryptionUnavailable,
  readConfig,
  readRecoveryCardState,
  sealForThisComputer,
  unlockWithPassphrase,
  unlockWithSlotA,
} from '../keys';
import { block, requirePaths, requirePlatform, state } from '../state';
import { openLiveDatabase } from './live-database';

/** Opens the data at the start. An error leads to the blocked screen: the window has to open to show the reason. */
export function unlock(): void {
  const { secureStorage } = requirePlatform();
  const { configPath } = requirePaths();
  state.hasNoKeyStore = false;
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
    state.hasNoKeyStore = error instanceof EncryptionUnavailable;
    if (state.hasNoKeyStore)
      block('Orvane cannot start on this computer', `${FIRST_HELP}\n\n${reasonFor(error)}`);
    else block('Orvane could not open your data', reasonFor(error));
  }
}

/**
 * Whether this computer has lost the key, for example because the desktop's key store was reset. The data and its key file
 * are intact then. Only slot A, the key that was encrypted by this computer, does not open.
 */
export function hasLostItsKey(): boolean {
  const { status, config, masterKey, hasNoKeyStore } = state;
  return status === 'blocked' && config !== undefined && masterKey === undefined && !hasNoKeyStore;
}

/** Opens the data with the recovery passphrase, and stores its key on this computer again. The recovery card stays valid. */
export function unlockAgain(passphrase: string): Promise<{ status: AppStatus }> {
  return changeKeysAlone(async () => {
    if (!state.config || !hasLostItsKey()) throw new Error('Orvane has its key on this computer.');
    const { secureStorage } = requirePlatform();
    const key = await unlockWithPassphrase(state.config, passphrase);
    const slotA = sealForThisComputer(secureStorage, key);
    assertSlotAOpens(secureStorage, slotA, key);
    const config = updateKeyConfig((current) => ({ ...current, slotA }));
    openLiveDatabase(key);
    state.masterKey = key;
    state.status = readRecoveryCardState(config).acknowledged ? 'ready' : 'first-run';
    return { status: state.status };
  });
}

const FIRST_HELP =
  'Start Orvane again, and type the password of your account when you are asked for it. If nothing asks, log out and in again. A restore is for when neither helps: it brings back older data.';

/** Returns the reason for the teacher. Errors with a code are technical: their messages only go to the log. */
export function reasonFor(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof Error && 'code' in error)) return message;
  console.error(`[db] could not be opened: ${message}`);
  if (isAlmostFull(requirePaths().dataDir)) return DISK_FULL;
  return 'This computer could not open the file that holds your class data. Start the computer again. If Orvane still cannot open the file, it is damaged: restore from your newest backup.';
}
