import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { createRequire } from 'node:module';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { SecureStorage } from '../types';

/** Loads the key store's library only when it is needed. By then the browser, which takes longest, is already starting. */
const load = createRequire(import.meta.url);

const IV_BYTES = 12;
const TAG_BYTES = 16;

/**
 * Encrypts texts with one random key per account, which is kept in the desktop's secret service. The key is created once and
 * never replaced, since every data folder of the account may depend on it.
 */
export function createSecureStorage(): SecureStorage {
  let known: Buffer | undefined;

  function wrappingKey(): Buffer {
    if (known) return known;
    const { Entry }: typeof import('@napi-rs/keyring') = load('@napi-rs/keyring');
    // Without this option the library falls back to the kernel's key ring, which loses everything at a restart.
    const entry = new Entry('Orvane', 'wrapping key', { linux: { store: 'secret-service' } });
    if (!entry.getPassword()) entry.setPassword(randomBytes(32).toString('hex'));
    // Reads the key again after writing it: another copy of the program may have stored a different one at the same time.
    known = Buffer.from(entry.getPassword() ?? '', 'hex');
    if (known.length !== 32) {
      known = undefined;
      throw new Error('The key store did not give back the key that it was given.');
    }
    return known;
  }

  return {
    isEncryptionAvailable() {
      try {
        wrappingKey();
        return true;
      } catch {
        return false;
      }
    },
    /** GNOME's key store encrypts nothing if its password is blank, as on many computers that log in by themselves. */
    isKeyReadable() {
      const dataFolder = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
      return known !== undefined && holds(join(dataFolder, 'keyrings'), known.toString('hex'));
    },
    encryptString(text) {
      const iv = randomBytes(IV_BYTES);
      const cipher = createCipheriv('aes-256-gcm', wrappingKey(), iv);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([iv, cipher.getAuthTag(), sealed]);
    },
    decryptString(sealed) {
      const decipher = createDecipheriv('aes-256-gcm', wrappingKey(), sealed.subarray(0, IV_BYTES), {
        authTagLength: TAG_BYTES,
      });
      decipher.setAuthTag(sealed.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
      return (
        decipher.update(sealed.subarray(IV_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8')
      );
    },
  };
}

/** Whether a file, or any file in a folder, contains the text. Skips what cannot be read. */
function holds(path: string, text: string): boolean {
  try {
    if (!statSync(path).isDirectory()) return readFileSync(path).includes(text);
    return readdirSync(path).some((name) => holds(join(path, name), text));
  } catch {
    return false;
  }
}
