/**
 * Writes JSON as exact text. The key file, the attachments and the backups authenticate JSON by its bytes, so every reader
 * must be able to write the same bytes again: fixed order of members, no spaces, integers only, text in NFC.
 */

export function nfc(text: string): string {
  return text.normalize('NFC');
}

/** Returns the record as text, with its members in the declared order. Leaves out members without a value. */
export function canonicalJson(record: object, order: readonly string[]): string {
  const present = new Map(Object.entries(record).filter(([, value]) => value !== undefined));
  for (const key of present.keys()) {
    if (!order.includes(key)) throw new Error(`canonicalJson: unexpected key "${key}" not in declared order`);
  }
  const members = order
    .filter((key) => present.has(key))
    .map((key) => `${JSON.stringify(key)}:${canonicalText(present.get(key))}`);
  return `{${members.join(',')}}`;
}

function canonicalText(value: unknown): string {
  if (value === null || typeof value === 'boolean') return String(value);
  if (typeof value === 'string') return JSON.stringify(nfc(value));
  if (typeof value === 'number') return integerText(value);
  if (Array.isArray(value)) return `[${value.map(canonicalText).join(',')}]`;
  if (typeof value !== 'object') throw new Error(`canonicalJson: unsupported value type ${typeof value}`);
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .map(([key, member]) => `${JSON.stringify(nfc(key))}:${canonicalText(member)}`);
  return `{${members.join(',')}}`;
}

function integerText(value: number): string {
  if (!Number.isFinite(value)) throw new Error('canonicalJson: non-finite number');
  if (!Number.isInteger(value)) throw new Error(`canonicalJson: non-integer number ${value}`);
  return BigInt(value).toString();
}

export function b64(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64');
}

/** Accepts only text that `b64` would write for the same bytes. */
export function unb64(text: string, label = 'value'): Buffer {
  if (text.length % 4 !== 0 || !/^[A-Za-z0-9+/]*={0,2}$/.test(text))
    throw new Error(`invalid base64 in ${label}`);
  const bytes = Buffer.from(text, 'base64');
  if (b64(bytes) !== text) throw new Error(`non-canonical base64 in ${label}`);
  return bytes;
}

export function unhex(text: string, byteCount: number, label = 'value'): Buffer {
  if (text.length !== byteCount * 2 || !/^[0-9a-f]*$/.test(text))
    throw new Error(`invalid ${byteCount}-byte lowercase hex in ${label}`);
  return Buffer.from(text, 'hex');
}
