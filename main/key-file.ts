import { type KeyConfig, writeConfig } from './keys/config';
import { state } from './state';

/**
 * Changes the current key file in one step, without waiting for anything, so that no change is based on an older copy. Apart
 * from this, only first run and a restore write the file.
 */
export function updateKeyConfig(change: (config: KeyConfig) => KeyConfig): KeyConfig {
  if (!state.config || !state.paths) throw new Error('Orvane is not unlocked yet.');
  const changed = change(state.config);
  writeConfig(state.paths.configPath, changed);
  state.config = changed;
  return changed;
}

let lastChange: Promise<unknown> = Promise.resolve();

/**
 * Runs everything that changes the key or the passphrase, one at a time. First run, a passphrase change and a restore each
 * wait until a key has been derived from a passphrase. If they overlapped, the file that is written last would open nothing.
 */
export function changeKeysAlone<T>(work: () => Promise<T>): Promise<T> {
  const turn = lastChange.then(work, work);
  lastChange = turn.catch(() => undefined);
  return turn;
}
