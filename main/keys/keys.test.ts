import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { passphraseLongEnough } from '#shared/crypto/passphrase';
import type { SecureStorage } from '../../platform/types';
import { updateKeyConfig } from '../key-file';
import { buildAppPaths } from '../paths';
import { state } from '../state';
import {
  ConfigCorrupt,
  changePassphrase,
  EncryptionUnavailable,
  initializeKeys,
  type KeyConfig,
  KeyVerificationFailed,
  readConfig,
  readRecoveryCardState,
  unlockWithPassphrase,
  unlockWithSlotA,
  writeConfig,
} from '.';
import { canonicalJson, unb64, unhex } from './canonical-json';
import { slotBHeader, unwrapMasterKey, validateSlotBObject, wrapMasterKey } from './slot-b';

const PASSPHRASE = 'copper window garden blanket';
const KEY = Buffer.from(Array.from({ length: 32 }, (_, index) => index));

/** A key of the bytes 0 to 31, encrypted with the passphrase above. Every existing backup has this format. */
const SAMPLE = JSON.parse(
  '{"v":1,"kdf":"argon2id","m":65536,"t":3,"p":1,"salt":"AQEBAQEBAQEBAQEBAQEBAQ==","nonce":"AgICAgICAgICAgIC","ct":"W6Pbv3E3iLK3NPJQqPHVilDoiQ75m2mJZ9aQp4ApGMy28N04qjpB6xVV4n7JtJWQ"}',
);

const storage = (over: Partial<SecureStorage> = {}): SecureStorage => ({
  isEncryptionAvailable: () => true,
  isKeyReadable: () => false,
  encryptString: (text) => Buffer.from(text).reverse(),
  decryptString: (sealed) => Buffer.from(sealed).reverse().toString(),
  ...over,
});

describe('the recovery slot', () => {
  it('has the form that every stored backup has', async () => {
    const salt = Buffer.alloc(16, 1);
    const nonce = Buffer.alloc(12, 2);
    expect(await wrapMasterKey(KEY, PASSPHRASE, salt, nonce)).toEqual(SAMPLE);
    expect(slotBHeader(salt, nonce)).toHaveLength(107);
  });

  it('forgives spaces at the ends and the way an accent was typed, and nothing else', async () => {
    const slot = await wrapMasterKey(KEY, 'café window garden');
    expect(await unwrapMasterKey(slot, ' cafe\u0301 window garden\u00a0')).toEqual(KEY);
    for (const wrong of ['café  window garden', 'Café window garden'])
      await expect(unwrapMasterKey(slot, wrong)).rejects.toThrow(
        'recovery passphrase did not open the key (wrong passphrase or altered key file)',
      );
  });

  it('does not open when its nonce was edited, even with the right passphrase', async () => {
    const edited = { ...SAMPLE, nonce: 'AwICAgICAgICAgIC' };
    await expect(unwrapMasterKey(edited, PASSPHRASE)).rejects.toThrow('did not open the key');
  });

  it.each([
    [null, 'slot B: not an object'],
    [[], 'slot B: unsupported version undefined — update the app'],
    [{ ...SAMPLE, kdf: 'scrypt' }, 'slot B: unsupported kdf'],
    [{ ...SAMPLE, m: 65535, note: 1 }, 'slot B: unexpected memory cost'],
    [{ ...SAMPLE, m: '65536' }, 'slot B: unexpected memory cost'],
    [{ ...SAMPLE, ct: 5, salt: '' }, 'slot B: ct must be a string'],
    [{ ...SAMPLE, salt: 'AQEBAQEBAQEBAQEBAQEBAR==' }, 'non-canonical base64 in slot B salt'],
    [{ ...SAMPLE, ct: 'AAAA' }, 'slot B: ct must be 48 bytes'],
    [{ ...SAMPLE, note: 'x' }, 'slot B: unexpected field(s) note'],
  ])('is refused when its shape is wrong: %#', (slot, message) => {
    expect(() => validateSlotBObject(slot)).toThrow(message);
  });

  it('asks for fifteen characters between the spaces', () => {
    const lengths = [' '.repeat(20) + 'a'.repeat(14), 'a'.repeat(15)];
    expect(lengths.map(passphraseLongEnough)).toEqual([false, true]);
  });
});

describe('the key file', () => {
  let folder: string;
  let path: string;
  let config: KeyConfig;
  let masterKey: Uint8Array;

  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), 'orvane-keys-'));
    path = buildAppPaths(folder).configPath;
    ({ config, masterKey } = await initializeKeys(storage(), PASSPHRASE));
  });
  afterAll(() => rmSync(folder, { recursive: true, force: true }));

  it('opens the key in both ways after it was written and read', async () => {
    writeConfig(path, config);
    const read = readConfig(path);
    expect(unlockWithSlotA(storage(), read)).toEqual(masterKey);
    expect(await unlockWithPassphrase(read, PASSPHRASE)).toEqual(masterKey);
  });

  it.each([
    ['', 'it is not valid JSON'],
    ['\ufeff{"version":1}', 'it is not valid JSON'],
    ['[]', 'unsupported config version undefined'],
    ['{"version":"1"}', 'unsupported config version 1'],
    ['{"version":1,"slotA":"","slotB":{}}', 'the daily-unlock key is missing'],
    [
      JSON.stringify({ version: 1, slotA: 'x', slotB: { ...SAMPLE, note: 1 } }),
      'slot B: unexpected field(s) note',
    ],
    [JSON.stringify({ version: 1, slotA: 'x', slotB: SAMPLE }), 'the recovery card date is missing'],
  ])('is refused when it is damaged: %j', (text, detail) => {
    writeFileSync(path, text);
    expect(() => readConfig(path)).toThrow(ConfigCorrupt);
    expect(() => readConfig(path)).toThrow(`could not be read (${detail}).`);
  });

  it('is changed in the form that is in force, and keeps what this version does not know', () => {
    const paths = buildAppPaths(folder);
    const known = { ...config, later: 'member' };
    Object.assign(state, { paths, config: known });
    updateKeyConfig((current) => ({ ...current, recoveryCardSavedAt: '2026-09-01T08:00:00' }));
    updateKeyConfig((current) => ({ ...current, recoveryCardPrinted: true }));
    expect(Object.keys(JSON.parse(readFileSync(path, 'utf8')))).toEqual([
      ...Object.keys(known),
      'recoveryCardSavedAt',
      'recoveryCardPrinted',
    ]);
    expect(state.config).toEqual(readConfig(path));
  });

  it('has no card for a new passphrase, but is still acknowledged', async () => {
    const before: KeyConfig = {
      ...config,
      recoveryCardAcknowledgedAt: '2026-09-01T08:00:00',
      recoveryCardPrinted: true,
      recoveryCardSavedAt: '2026-09-01T08:00:00',
    };
    expect(readRecoveryCardState(before)).toMatchObject({ printed: true, printedAt: null, exists: true });
    const change = await changePassphrase(storage(), masterKey, `${PASSPHRASE} anew`);
    const after = change(before);
    expect(readRecoveryCardState(after)).toMatchObject({ exists: false, acknowledged: true });
    expect(after.previousPassphraseRetiredAt).toBe(after.recoveryCardIssuedAt);
    expect(await unlockWithPassphrase(after, `${PASSPHRASE} anew`)).toEqual(masterKey);
  });

  it('is not made by a computer that cannot keep a key', async () => {
    const forgetful = storage({ decryptString: () => 'ab'.repeat(32) });
    const capitals = storage({
      decryptString: (sealed) => Buffer.from(sealed).reverse().toString().toUpperCase(),
    });
    await expect(initializeKeys(storage({ isEncryptionAvailable: () => false }), PASSPHRASE)).rejects.toThrow(
      EncryptionUnavailable,
    );
    await expect(initializeKeys(forgetful, PASSPHRASE)).rejects.toThrow(
      'the key that came back was a different key',
    );
    await expect(initializeKeys(capitals, PASSPHRASE)).rejects.toThrow(KeyVerificationFailed);
    expect(() => unlockWithSlotA(capitals, config)).toThrow('the stored key is malformed');
  });
});

describe('canonical JSON', () => {
  it('writes the declared order, composed letters and minimal escapes', () => {
    const record = {
      b: -0,
      a: 'e\u0301/\n\u2028\u0001',
      gone: undefined,
      c: [{ z: 1, y: null, x: undefined }],
    };
    expect(canonicalJson(record, ['a', 'b', 'c', 'd'])).toBe(
      '{"a":"\u00e9/\\n\u2028\\u0001","b":0,"c":[{"z":1,"y":null}]}',
    );
  });

  it.each([
    [{ c: 1 }, 'unexpected key "c" not in declared order'],
    [{ a: 1.5 }, 'non-integer number 1.5'],
    [{ a: Number.POSITIVE_INFINITY }, 'non-finite number'],
    [{ a: [undefined] }, 'unsupported value type undefined'],
  ])('refuses what it could not write the same way twice: %j', (record, message) => {
    expect(() => canonicalJson(record, ['a'])).toThrow(message);
  });

  it('reads bytes back only from the one text that stands for them', () => {
    expect([unb64('QQ=='), unb64(''), unhex('0a1b', 2)].map((bytes) => [...bytes])).toEqual([
      [65],
      [],
      [10, 27],
    ]);
    expect(() => unb64('QR==')).toThrow('non-canonical base64 in value');
    for (const text of ['QQ=', 'QQ', 'Q=Q=']) expect(() => unb64(text)).toThrow('invalid base64 in value');
    for (const text of ['0A1B', '0a1']) expect(() => unhex(text, 2)).toThrow('invalid 2-byte lowercase hex');
  });
});
