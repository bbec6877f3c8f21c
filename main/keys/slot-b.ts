import { createCipheriv, createDecipheriv, randomBytes, timingSafeEqual } from 'node:crypto';
import { hashRaw } from '@node-rs/argon2';
import { b64, canonicalJson, nfc, unb64 } from './canonical-json';

/**
 * Slot B is the master key, encrypted with the recovery passphrase. It is the only way to open the data on another computer.
 * Every backup contains it, so its format can never change.
 */

export const SLOT_B_VERSION = 1;
export const ARGON2_MEMORY_KIB = 65536;
export const ARGON2_TIME_COST = 3;
export const ARGON2_PARALLELISM = 1;
export const KEK_BYTES = 32;
export const SALT_BYTES = 16;
export const NONCE_BYTES = 12;
export const MASTER_KEY_BYTES = 32;
export const CT_BYTES = 48;
const TAG_BYTES = 16;

export interface SlotBObject {
  v: 1;
  kdf: 'argon2id';
  m: number;
  t: number;
  p: number;
  salt: string;
  nonce: string;
  ct: string;
}

const HEADER_KEYS = ['v', 'kdf', 'm', 't', 'p', 'salt', 'nonce'];
const SLOT_B_KEYS = [...HEADER_KEYS, 'ct'];

/** Spaces at the ends are typing errors. Spaces inside are part of the passphrase. */
export function encodePassphrase(passphrase: string): Uint8Array {
  return Buffer.from(nfc(passphrase.trim()), 'utf8');
}

export async function deriveKek(passphrase: string, salt: Uint8Array): Promise<Uint8Array> {
  if (salt.length !== SALT_BYTES) throw new Error('slot B: salt must be 16 bytes');
  return hashRaw(encodePassphrase(passphrase), {
    algorithm: 2, // Argon2id; the package's enums cannot be used in separately compiled modules
    version: 1, // Version 0x13 of Argon2
    memoryCost: ARGON2_MEMORY_KIB,
    timeCost: ARGON2_TIME_COST,
    parallelism: ARGON2_PARALLELISM,
    outputLen: KEK_BYTES,
    salt,
  });
}

/** Returns all fields except the ciphertext. They are authenticated with the key, so none of them can be edited. */
export function slotBHeader(salt: Uint8Array, nonce: Uint8Array): string {
  return canonicalJson(headerOf(salt, nonce), HEADER_KEYS);
}

function headerOf(salt: Uint8Array, nonce: Uint8Array): Omit<SlotBObject, 'ct'> {
  return {
    v: SLOT_B_VERSION,
    kdf: 'argon2id',
    m: ARGON2_MEMORY_KIB,
    t: ARGON2_TIME_COST,
    p: ARGON2_PARALLELISM,
    salt: b64(salt),
    nonce: b64(nonce),
  };
}

/** Tests pass a salt and a nonce to get a known result. Otherwise both are random. */
export async function wrapMasterKey(
  masterKey: Uint8Array,
  passphrase: string,
  salt: Uint8Array = randomBytes(SALT_BYTES),
  nonce: Uint8Array = randomBytes(NONCE_BYTES),
): Promise<SlotBObject> {
  if (masterKey.length !== MASTER_KEY_BYTES) throw new Error('slot B: master key must be 32 bytes');
  if (nonce.length !== NONCE_BYTES) throw new Error('slot B: nonce must be 12 bytes');
  const kek = await deriveKek(passphrase, salt);
  try {
    const cipher = createCipheriv('aes-256-gcm', kek, nonce, { authTagLength: TAG_BYTES });
    cipher.setAAD(Buffer.from(slotBHeader(salt, nonce)));
    const ct = Buffer.concat([cipher.update(masterKey), cipher.final(), cipher.getAuthTag()]);
    return { ...headerOf(salt, nonce), ct: b64(ct) };
  } finally {
    kek.fill(0);
  }
}

export async function unwrapMasterKey(stored: unknown, passphrase: string): Promise<Uint8Array> {
  validateSlotBObject(stored);
  const salt = unb64(stored.salt, 'slot B salt');
  const nonce = unb64(stored.nonce, 'slot B nonce');
  const ct = unb64(stored.ct, 'slot B ct');
  const kek = await deriveKek(passphrase, salt);
  try {
    const decipher = createDecipheriv('aes-256-gcm', kek, nonce, { authTagLength: TAG_BYTES });
    decipher.setAAD(Buffer.from(slotBHeader(salt, nonce)));
    decipher.setAuthTag(ct.subarray(MASTER_KEY_BYTES));
    return Buffer.concat([decipher.update(ct.subarray(0, MASTER_KEY_BYTES)), decipher.final()]);
  } catch {
    throw new Error('recovery passphrase did not open the key (wrong passphrase or altered key file)');
  } finally {
    kek.fill(0);
  }
}

/** Also refuses all Argon2 costs except Orvane's own, before a key is derived. So nobody can plant a slot with weak ones. */
export function validateSlotBObject(value: unknown): asserts value is SlotBObject {
  if (typeof value !== 'object' || value === null) throw new Error('slot B: not an object');
  const slot = value as Record<string, unknown>;
  if (slot.v !== SLOT_B_VERSION)
    throw new Error(`slot B: unsupported version ${String(slot.v)} — update the app`);
  if (slot.kdf !== 'argon2id') throw new Error('slot B: unsupported kdf');
  if (slot.m !== ARGON2_MEMORY_KIB) throw new Error('slot B: unexpected memory cost');
  if (slot.t !== ARGON2_TIME_COST) throw new Error('slot B: unexpected time cost');
  if (slot.p !== ARGON2_PARALLELISM) throw new Error('slot B: unexpected parallelism');
  const texts = (['salt', 'nonce', 'ct'] as const).map((member) => {
    const text = slot[member];
    if (typeof text !== 'string') throw new Error(`slot B: ${member} must be a string`);
    return [member, text] as const;
  });
  const lengths = { salt: SALT_BYTES, nonce: NONCE_BYTES, ct: CT_BYTES };
  for (const [member, text] of texts) {
    if (unb64(text, `slot B ${member}`).length !== lengths[member])
      throw new Error(`slot B: ${member} must be ${lengths[member]} bytes`);
  }
  const extra = Object.keys(slot).filter((key) => !SLOT_B_KEYS.includes(key));
  if (extra.length > 0) throw new Error(`slot B: unexpected field(s) ${extra.join(', ')}`);
}

/** Compares keys in constant time. Always use this for keys. */
export function keysEqual(a: Uint8Array, b: Uint8Array): boolean {
  return a.length === b.length && timingSafeEqual(a, b);
}
