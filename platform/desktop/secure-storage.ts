import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { createRequire } from 'node:module';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { SecureStorage } from '../types';

/** Loaded when the first text is sealed or opened, by which time the browser is on its way. */
const load = createRequire(import.meta.url);

const IV_BYTES = 12;
const TAG_BYTES = 16;

/**
 * Seals texts under one random key per account, which lies in the desktop's secret service. That key is made once and
 * never replaced, since every data folder of the account may depend on it.
 */
export function createSecureStorage(): SecureStorage {
  let known: Buffer | undefined;

  function wrappingKey(): Buffer {
    if (known) return known;
    const { Entry }: typeof import('@napi-rs/keyring') = load('@napi-rs/keyring');
    // Without this choice the library falls back to the kernel's key ring, which forgets everything at a restart.
    const entry = new Entry('Orvane', 'wrapping key', { linux: { store: 'secret-service' } });
    if (!entry.getPassword()) entry.setPassword(randomBytes(32).toString('hex'));
    // Read back what is stored: another copy of the program may have been first.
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
    /** With a blank password, as people choose where the computer logs in by itself, GNOME's key store encrypts nothing. */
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

/** Whether a file, or one in a folder, holds a text. What cannot be read is passed over. */
function holds(path: string, text: string): boolean {
  try {
    if (!statSync(path).isDirectory()) return readFileSync(path).includes(text);
    return readdirSync(path).some((name) => holds(join(path, name), text));
  } catch {
    return false;
  }
}
