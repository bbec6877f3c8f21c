import { type KeyConfig, writeConfig } from './keys/config';
import { state } from './state';

/**
 * Changes the key file that is in force at this moment, in one go and without waiting, so that no change is
 * built on an older copy. Apart from first run and a restore, nothing else writes that file.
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
 * Everything that puts another key or passphrase in force runs through here, one at a time: first run, a
 * passphrase change and a restore each wait for a passphrase to be worked on, and the file that the later one
 * wrote would open nothing if they overlapped.
 */
export function changeKeysAlone<T>(work: () => Promise<T>): Promise<T> {
  const turn = lastChange.then(work, work);
  lastChange = turn.catch(() => undefined);
  return turn;
}
