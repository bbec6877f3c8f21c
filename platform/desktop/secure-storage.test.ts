import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startDesktopSession } from '../../scripts/desktop-session.mjs';
import { createSecureStorage } from './secure-storage';

/** What GNOME's key store writes if its password is blank: a file without encryption. */
const OPEN_KEYRING =
  '[keyring]\ndisplay-name=Login\nctime=0\nmtime=0\nlock-on-idle=false\nlock-after=false\n';

test('tells that the key lies in the clear, until the key store has a password', async () => {
  const data = mkdtempSync(join(tmpdir(), 'keys-'));
  onTestFinished(() => rmSync(data, { recursive: true, maxRetries: 5 }));
  const keyring = join(data, 'keyrings/login.keyring');
  mkdirSync(join(data, 'keyrings'));
  writeFileSync(join(data, 'keyrings/default'), 'login');
  writeFileSync(keyring, OPEN_KEYRING);
  vi.stubEnv('XDG_DATA_HOME', data);
  onTestFinished(() => void vi.unstubAllEnvs());
  const session = await startDesktopSession(undefined);
  onTestFinished(() => session?.end());
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session?.env.DBUS_SESSION_BUS_ADDRESS);

  const storage = createSecureStorage();
  expect(storage.decryptString(storage.encryptString('Ana'))).toBe('Ana');
  expect(storage.isKeyReadable()).toBe(true);
  writeFileSync(keyring, 'GnomeKeyring, and what it has encrypted');
  expect(storage.isKeyReadable()).toBe(false);
});
