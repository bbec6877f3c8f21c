import { watchFile } from 'node:fs';

/**
 * Makes this process follow the computer's time zone, which changes when the teacher travels or corrects it. The browser
 * uses the new zone at once. Node.js would keep the old one until it ends: screen and records could have different dates.
 */
export function followTimeZone(): void {
  if (process.env.TZ) return;
  // Deleting this variable makes Node.js read the system's time zone again, even if the variable was not set.
  watchFile('/etc/localtime', { persistent: false }, () => delete process.env.TZ);
}
