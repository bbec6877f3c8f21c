import { watchFile } from 'node:fs';

/**
 * A laptop flies with its teacher, or a wrong zone is put right. The browser goes by the new one at once, and this process
 * would keep the old one until it ends: the screen and the records would disagree about what day it is.
 */
export function followTimeZone(): void {
  if (process.env.TZ) return;
  // Node.js reads the system's zone again when this variable is taken away, also where there was none.
  watchFile('/etc/localtime', { persistent: false }, () => delete process.env.TZ);
}
