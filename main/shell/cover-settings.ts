import type { Db } from '../db/sql';
import { type ConcealSettings, DEFAULT_CONCEAL_SETTINGS } from '../privacy/conceal';
import { readSetting } from '../settings';

/** Returns the settings for the privacy cover that the teacher has stored in this data, or the defaults. */
export function savedCoverSettings(db: Db | undefined): ConcealSettings {
  const { enabled, idleSeconds } = DEFAULT_CONCEAL_SETTINGS;
  const saved = (key: string) => (db ? readSetting(db, key) : null);
  const [savedEnabled, savedSeconds] = [saved('privacy.concealEnabled'), saved('privacy.idleSeconds')];
  return {
    enabled: typeof savedEnabled === 'boolean' ? savedEnabled : enabled,
    idleSeconds: typeof savedSeconds === 'number' ? savedSeconds : idleSeconds,
  };
}
