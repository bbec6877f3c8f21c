/** What turns bytes into text on this side. */
export interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

export interface Codec {
  /** The texts that carry a value, to be sent in order and with nothing in between. */
  pack(value: unknown): string[];
  /** Takes the texts one by one; with the last of them calls `receive`. */
  unpacker(receive: (value: unknown) => void): (text: string) => void;
}

/**
 * Plain data as text, between the main process and its pages. JSON alone would turn an absent list entry into null and
 * a byte array into a record. Byte arrays and very long texts travel in pieces: the
 * browser takes ten times as long over one large message as over many small ones, and over 100 MiB it cuts the connection.
 *
 * The same function runs on both sides: the page gets its source text, so it uses nothing from outside itself.
 */
export function makeCodec(base64: Base64): Codec {
  const PIECE_BYTES = 48 * 1024;
  const LONGEST_TEXT = 256 * 1024;
  const MORE = '+';
  const LAST = '.';
  // An object with this key is one of ours. Foreign ones that have it travel inside one of ours.
  const TAG = '$';

  /** The value itself, unless something in it needs a tag. */
  function tag(value: unknown, parts: Uint8Array[]): unknown {
    if (value === undefined) return { [TAG]: 'absent' };
    if (typeof value !== 'object' || value === null) return value;
    if (value instanceof Uint8Array) return { [TAG]: 'bytes', part: parts.push(value) - 1 };
    if (value instanceof Map) return tag(Object.fromEntries(value), parts);
    if (Array.isArray(value)) {
      const items = value.map((item) => tag(item, parts));
      return items.some((item, index) => item !== value[index]) ? items : value;
    }
    let changed = false;
    const entries = Object.entries(value).map(([key, item]) => {
      // JSON leaves absent fields out by itself.
      const tagged = item === undefined ? item : tag(item, parts);
      changed ||= tagged !== item;
      return [key, tagged];
    });
    const record = changed ? Object.fromEntries(entries) : value;
    return Object.hasOwn(value, TAG) ? { [TAG]: 'record', record } : record;
  }

  function untag(value: unknown, parts: Uint8Array[]): unknown {
    if (typeof value !== 'object' || value === null) return value;
    const { [TAG]: kind, part, record } = value as Record<string, unknown>;
    if (Object.hasOwn(value, TAG)) {
      if (kind === 'absent') return undefined;
      if (kind === 'bytes') return parts[part as number];
      return untagEach(record as Record<string, unknown>, parts);
    }
    return untagEach(value as Record<string, unknown>, parts);
  }

  function untagEach(holder: Record<string, unknown>, parts: Uint8Array[]): unknown {
    for (const key of Object.keys(holder)) holder[key] = untag(holder[key], parts);
    return holder;
  }

  function join(pieces: Uint8Array[]): Uint8Array {
    if (pieces.length === 1 && pieces[0]) return pieces[0];
    const whole = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, 0));
    let at = 0;
    for (const piece of pieces) {
      whole.set(piece, at);
      at += piece.length;
    }
    return whole;
  }

  return {
    pack(value) {
      const parts: Uint8Array[] = [];
      let text = JSON.stringify(tag(value, parts));
      if (text.length > LONGEST_TEXT) {
        parts.push(new TextEncoder().encode(text));
        text = '';
      }
      const texts: string[] = [];
      for (const part of parts) {
        let at = 0;
        for (; part.length - at > PIECE_BYTES; at += PIECE_BYTES) {
          texts.push(MORE + base64.encode(part.subarray(at, at + PIECE_BYTES)));
        }
        texts.push(LAST + base64.encode(part.subarray(at)));
      }
      return [...texts, text];
    },

    unpacker(receive) {
      let pieces: Uint8Array[] = [];
      let parts: Uint8Array[] = [];
      return (text) => {
        if (text.startsWith(MORE) || text.startsWith(LAST)) {
          pieces.push(base64.decode(text.slice(1)));
          if (text.startsWith(MORE)) return;
          parts.push(join(pieces));
          pieces = [];
          return;
        }
        const arrived = parts;
        parts = [];
        const json = text === '' ? new TextDecoder().decode(arrived.pop()) : text;
        const value = JSON.parse(json);
        receive(json.includes(`"${TAG}":`) ? untag(value, arrived) : value);
      };
    },
  };
}
