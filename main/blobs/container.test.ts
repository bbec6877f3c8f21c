import { describe, expect, it } from 'vitest';
import { toEnd } from '../steps';
import {
  type BlobOverrides,
  buildPublicHeader,
  chunkOffset,
  decodeBlob,
  deriveSubkey,
  describeInSteps,
  encodeBlob,
  expectedTotalLength,
  headerHash,
  metadataJson,
  parsePublicHeader,
  plainLengthOfChunk,
  SHA256_EMPTY,
  sealChunk,
  sealMetadata,
} from './container';

const KEY = Buffer.from(Array.from({ length: 32 }, (_, index) => index));
const META = { name: 'né.txt', mime: 'text/plain' };
const PLAIN = Buffer.from('hello');
const FIXED = {
  chunkSize: 2,
  blobId: Buffer.alloc(16, 3),
  hkdfSalt: Buffer.alloc(16, 4),
  metaNonce: Buffer.alloc(12, 5),
  chunkNonces: [6, 7, 8].map((value) => Buffer.alloc(12, value)),
};

/**
 * This container was made by another program, from the description of the format. Teachers have attachments in this format
 * on their disks.
 */
const STORED = Buffer.from(
  'T1ZCMgIDAwMDAwMDAwMDAwMDAwMDAAAAAgAAAAMAAACLBAQEBAQEBAQEBAQEBAQEBAUFBQUFBQUFBQUFBT/msulAz73AWrxzM8bn+qIB4DJadpfN5Mt9ORYD57IZf+h5tjWLSgMIm+sW7m0a52MB27rTy9qiNdgFdjQD+vFOU/GeQlY+SgTSskQiCWW0oWU80vxyrT90TUq1kWxdP0OzGlXWvsGABPiOcUWiNIyum1DWcIl9aEXCYJ3MQy/FNmwiJIEa7Ewu+qYGBgYGBgYGBgYGBga6c0KOodFISG+9QUSSvzC2oGUHBwcHBwcHBwcHBwfCnLflGNq3BNKb9ZfzCmB5JsYICAgICAgICAgICAhbrXoephw8eiVD9+QwagNHzQ==',
  'base64',
);

const encoded = (plain: Uint8Array, meta: typeof META, fixed?: BlobOverrides) =>
  Buffer.concat([...encodeBlob(KEY, plain, toEnd(describeInSteps(plain, meta)), fixed)]);

it('writes and reads the containers that are already stored', () => {
  expect(Buffer.compare(encoded(PLAIN, META, FIXED), STORED)).toBe(0);
  const { metadata, data } = decodeBlob(KEY, STORED);
  expect([metadata, Buffer.from(data).toString()]).toEqual([
    { ...META, size: 5, sha256: metadata.sha256 },
    'hello',
  ]);
});

it.each([0, 1, 1024 * 1024, 1024 * 1024 + 1])(
  'gives %i bytes back in a container of the exact length',
  (size) => {
    const plain = Buffer.alloc(size, 'x');
    const container = encoded(plain, { name: 'a"\\\n\u0301', mime: '' });
    const header = parsePublicHeader(container);
    expect(container.length).toBe(61 + header.encMetaLen + size + 28 * header.totalChunks);
    const decoded = decodeBlob(KEY, container);
    expect(Buffer.compare(decoded.data, plain)).toBe(0);
    expect(decoded.metadata.name).toBe('a"\\\n\u0301'.normalize('NFC'));
    if (size === 0) expect(decoded.metadata.sha256).toBe(SHA256_EMPTY);
  },
);

describe('a damaged container', () => {
  const header = parsePublicHeader(STORED);
  const chunk = (index: number) =>
    STORED.subarray(chunkOffset(header, 5, index), chunkOffset(header, 5, index + 1));

  it('is refused wherever one byte was changed', () => {
    for (let at = 0; at < STORED.length; at += 1) {
      const flipped = Buffer.from(STORED);
      flipped.writeUInt8(flipped.readUInt8(at) ^ 1, at);
      expect(() => decodeBlob(KEY, flipped), `byte ${at}`).toThrow(/^blob: /);
    }
  });

  it('is refused wherever it was cut', () => {
    for (let length = 0; length < STORED.length; length += 1)
      expect(() => decodeBlob(KEY, STORED.subarray(0, length)), `${length} bytes`).toThrow(/^blob: /);
  });

  it.each([
    ['longer', Buffer.concat([STORED, Buffer.alloc(1)]), /parsing closure failed \(file is \d+ bytes/],
    [
      'with two chunks swapped',
      Buffer.concat([STORED.subarray(0, chunkOffset(header, 5, 0)), chunk(1), chunk(0), chunk(2)]),
      'chunk 0 failed authentication (reordered, substituted, or altered)',
    ],
    [
      'of a later version',
      Buffer.from(STORED).fill(3, 4, 5),
      'unsupported container version 3 — update the app',
    ],
    ['cut inside its header', STORED.subarray(0, 48), 'truncated header'],
    ['cut inside its metadata', STORED.subarray(0, 100), 'truncated metadata block'],
  ])('is named for what it is: %s', (_what, container, message) => {
    expect(() => decodeBlob(KEY, container)).toThrow(message);
  });

  it('is refused under another key', () => {
    expect(() => decodeBlob(Buffer.alloc(32), STORED)).toThrow('metadata failed authentication');
  });

  it('is refused when an empty file claims a chunk, even under the right key', () => {
    const json = metadataJson({ ...META, size: 0, sha256: SHA256_EMPTY });
    const encMetaLen = Buffer.byteLength(json) + 16;
    const publicHeader = buildPublicHeader({ ...FIXED, totalChunks: 1, encMetaLen });
    const hash = headerHash(publicHeader);
    const subkey = deriveSubkey(KEY, FIXED.hkdfSalt, FIXED.blobId);
    const { nonce, sealed } = sealMetadata(subkey, hash, json);
    const empty = sealChunk(subkey, hash, 0, Buffer.alloc(0));
    expect(() => decodeBlob(KEY, Buffer.concat([publicHeader, nonce, sealed, empty]))).toThrow(
      'chunk-count invariant violated (header says 1, size implies 0)',
    );
  });
});

it('knows where each chunk lies', () => {
  const header = parsePublicHeader(STORED);
  expect([0, 1, 2].map((index) => plainLengthOfChunk(index, 5, 2))).toEqual([2, 2, 1]);
  expect(() => plainLengthOfChunk(0, 0, 2)).toThrow('chunk index 0 out of range');
  expect(expectedTotalLength(header, 5)).toBe(STORED.length);
});
