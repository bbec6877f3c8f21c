/** A value on its way: its text, and the bytes that the text refers to by number. */
export interface Packed {
  text: string;
  parts: Uint8Array[];
}

export interface Codec {
  pack(value: unknown): Packed;
  unpack(packed: Packed): unknown;
}

/**
 * Plain data as text, between the main process and its pages. JSON alone would turn an absent list entry into null and
 * a byte array into a record, and the result of a calculation that went wrong into null, which empties what it is for.
 *
 * The same function runs on both sides: the page gets its source text, so it uses nothing from outside itself.
 */
export function makeCodec(): Codec {
  // The browser is slow over long messages, and over 100 MiB it cuts the connection.
  const LONGEST_TEXT = 256 * 1024;
  // An object with this key is one of ours. Foreign ones that have it travel inside one of ours.
  const TAG = '$';

  /** The value itself, unless something in it needs a tag. */
  function tag(value: unknown, parts: Uint8Array[]): unknown {
    if (value === undefined) return { [TAG]: 'absent' };
    if (typeof value === 'number' && !Number.isFinite(value))
      throw new TypeError(`${value} is no number to send.`);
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

  return {
    pack(value) {
      const parts: Uint8Array[] = [];
      const text = JSON.stringify(tag(value, parts));
      if (text.length <= LONGEST_TEXT) return { text, parts };
      return { text: '', parts: [...parts, new TextEncoder().encode(text)] };
    },
    unpack({ text, parts }) {
      const json = text === '' ? new TextDecoder().decode(parts.at(-1)) : text;
      const value = JSON.parse(json);
      return json.includes(`"${TAG}":`) ? untag(value, parts) : value;
    },
  };
}
