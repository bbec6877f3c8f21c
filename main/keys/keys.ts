import { randomBytes } from 'node:crypto';
import { Refusal } from '#shared/refusal';
import { toLocalIso } from '#shared/time';
import type { SecureStorage } from '../../platform/types';
import { b64, unb64 } from './canonical-json';
import { CONFIG_VERSION, ConfigCorrupt, type KeyConfig } from './config';
import { keysEqual, MASTER_KEY_BYTES, unwrapMasterKey, wrapMasterKey } from './slot-b';

type KeySlots = Pick<KeyConfig, 'slotA' | 'slotB'>;

export class EncryptionUnavailable extends Refusal {
  constructor() {
    super(
      [
        "This computer cannot store Orvane's key securely.",
        "Orvane keeps your class data encrypted, and it relies on this computer's own secure storage to unlock it. That secure storage is not available right now.",
        "Orvane will not fall back to storing the key unprotected, because that would leave your students' data readable by anything on this machine.",
      ].join('\n\n'),
    );
  }
}

export class KeyVerificationFailed extends Refusal {
  constructor(slot: 'A' | 'B', detail: string) {
    super(
      (slot === 'A'
        ? [
            `This computer accepted Orvane's key and then handed back something else (${detail}).`,
            'Orvane will not carry on: the key it just stored would not open your class data on the next launch, and you would find that out with a year of work inside.',
            "This usually means this computer's secure key store is in a bad state. Signing out and back in, or restarting, is the usual fix.",
          ]
        : [
            `Orvane could not re-open the recovery key it just made with your passphrase (${detail}).`,
            'Nothing has been saved. That key is what a recovery card and every backup rely on, so it is not something to take on trust.',
          ]
      ).join('\n\n'),
    );
  }
}

const MALFORMED = 'the stored key is malformed';
const DIFFERENT = 'the key that came back was a different key';

/** Creates the master key of a new installation. Writes nothing: the caller writes the key file. */
export async function initializeKeys(
  storage: SecureStorage,
  passphrase: string,
  createdAt = new Date(),
): Promise<{ config: KeyConfig; masterKey: Uint8Array }> {
  if (!storage.isEncryptionAvailable()) throw new EncryptionUnavailable();
  const masterKey = randomBytes(MASTER_KEY_BYTES);
  const slots = await wrapForBoth(storage, masterKey, passphrase);
  const config: KeyConfig = {
    version: CONFIG_VERSION,
    ...slots,
    recoveryCardIssuedAt: toLocalIso(createdAt),
  };
  return { config, masterKey };
}

/**
 * Encrypts the master key with a new passphrase. Returns a function that changes the key file, not a finished file, because
 * the file may change while the passphrase is being processed. The changed file no longer says that there is a recovery
 * card: the old card does not open anything that is made from now on.
 */
export async function changePassphrase(
  storage: SecureStorage,
  masterKey: Uint8Array,
  newPassphrase: string,
  changedAt = new Date(),
): Promise<(config: KeyConfig) => KeyConfig> {
  if (!storage.isEncryptionAvailable()) throw new EncryptionUnavailable();
  const slots = await wrapForBoth(storage, masterKey, newPassphrase);
  const now = toLocalIso(changedAt);
  return ({ recoveryCardPrintedAt, recoveryCardPrinted, recoveryCardSavedAt, ...kept }) => ({
    ...kept,
    ...slots,
    recoveryCardIssuedAt: now,
    previousPassphraseRetiredAt: now,
  });
}

async function wrapForBoth(
  storage: SecureStorage,
  masterKey: Uint8Array,
  passphrase: string,
): Promise<KeySlots> {
  const slotB = await wrapMasterKey(masterKey, passphrase);
  const slots = { slotA: sealForThisComputer(storage, masterKey), slotB };
  await assertSlotsRoundTrip(storage, slots, masterKey, passphrase);
  return slots;
}

export function sealForThisComputer(storage: SecureStorage, masterKey: Uint8Array): string {
  return b64(storage.encryptString(Buffer.from(masterKey).toString('hex')));
}

/**
 * Checks that the master key can be read back both ways: from this computer's secure storage (slot A), and with the
 * passphrase (slot B). Otherwise a bad slot would be noticed only on the day when it is needed.
 */
export async function assertSlotsRoundTrip(
  storage: SecureStorage,
  slots: KeySlots,
  masterKey: Uint8Array,
  passphrase: string,
): Promise<void> {
  assertSlotAOpens(storage, slots.slotA, masterKey);
  let unwrapped: Uint8Array;
  try {
    unwrapped = await unwrapMasterKey(slots.slotB, passphrase);
  } catch (error) {
    throw new KeyVerificationFailed('B', (error as Error).message);
  }
  if (!keysEqual(unwrapped, masterKey)) throw new KeyVerificationFailed('B', DIFFERENT);
}

export function assertSlotAOpens(storage: SecureStorage, slotA: string, masterKey: Uint8Array): void {
  let text: string;
  try {
    text = storage.decryptString(unb64(slotA, 'slot A'));
  } catch (error) {
    throw new KeyVerificationFailed('A', (error as Error).message);
  }
  const key = parseKeyText(text);
  if (!key) throw new KeyVerificationFailed('A', MALFORMED);
  if (!keysEqual(key, masterKey)) throw new KeyVerificationFailed('A', DIFFERENT);
}

/**
 * Reads the master key at every start, without a passphrase and its slow key derivation. Only opening the database shows
 * whether it is the right key.
 */
export function unlockWithSlotA(storage: SecureStorage, config: KeyConfig): Uint8Array {
  if (!storage.isEncryptionAvailable()) throw new EncryptionUnavailable();
  let text: string;
  try {
    text = storage.decryptString(unb64(config.slotA, 'slot A'));
  } catch {
    throw new ConfigCorrupt('this computer could not decrypt the stored key');
  }
  const key = parseKeyText(text);
  if (!key) throw new ConfigCorrupt(MALFORMED);
  return key;
}

export function unlockWithPassphrase(config: KeyConfig, passphrase: string): Promise<Uint8Array> {
  return unwrapMasterKey(config.slotB, passphrase);
}

function parseKeyText(text: string): Uint8Array | undefined {
  return /^[0-9a-f]{64}$/.test(text) ? Buffer.from(text, 'hex') : undefined;
}
