/** An encoded value: its text, and the byte arrays that the text refers to by index. */
interface Packed {
  text: string;
  parts: Uint8Array[];
}

interface Codec {
  pack(value: unknown): Packed;
  unpack(packed: Packed): unknown;
}

/**
 * Encodes plain data as text, for messages between the main process and its pages. JSON alone would change some values:
 * undefined in a list would become null, and a byte array an object. NaN, the result of a wrong calculation, would become
 * null as well and empty a grade. So the codec refuses it.
 *
 * Both sides run this function. The page gets its source text, so it uses nothing from outside itself.
 */
export function makeCodec(): Codec {
  // Longer texts are sent as bytes: the browser is slow with long messages, and closes the connection at more than 100 MiB.
  const LONGEST_TEXT = 256 * 1024;
  // Marks an object that the codec has made. If an object in the data has this key too, the codec wraps it in a marked one.
  const TAG = '$';
  /** Only lists of at least this length are checked for repetitions, and then written in a shorter form. */
  const MANY = 8;

  /** Escapes a character outside ASCII: a single one doubles the size of the whole text in the browser. */
  const escaped = (letter: string) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`;

  /** Returns the value in a form that JSON can carry, which is the value itself if nothing in it needs a tag. */
  function tag(value: unknown, parts: Uint8Array[]): unknown {
    if (value === undefined) return { [TAG]: 'absent' };
    if (typeof value === 'number' && !Number.isFinite(value))
      throw new TypeError(`${value} is no number to send.`);
    if (typeof value === 'string' && value.length > LONGEST_TEXT) {
      const part = new TextEncoder().encode(value);
      // Equal lengths mean pure ASCII. In any other text, UTF-8 would lose a surrogate that lacks its other half.
      if (part.length === value.length) return { [TAG]: 'text', part: parts.push(part) - 1 };
    }
    if (typeof value !== 'object' || value === null) return value;
    if (value instanceof Uint8Array) return { [TAG]: 'bytes', part: parts.push(value) - 1 };
    if (value instanceof Map) return tag(Object.fromEntries(value), parts);
    if (Array.isArray(value)) {
      const shorter = value.length < MANY ? null : (asTable(value, parts) ?? asFew(value, parts));
      if (shorter) return shorter;
      const items = value.map((item) => tag(item, parts));
      return items.some((item, index) => item !== value[index]) ? items : value;
    }
    let changed = false;
    const entries = Object.entries(value).map(([key, item]) => {
      // JSON leaves out undefined fields by itself.
      const tagged = item === undefined ? item : tag(item, parts);
      changed ||= tagged !== item;
      return [key, tagged];
    });
    const record = changed ? Object.fromEntries(entries) : value;
    return Object.hasOwn(value, TAG) ? { [TAG]: 'record', record } : record;
  }

  /** Turns objects with the same keys into a table, to send each key only once. The list may also contain null. */
  function asTable(list: readonly unknown[], parts: Uint8Array[]): object | null {
    const records = list.filter((item) => item !== null) as Record<string, unknown>[];
    const keys = Object.keys(records[0] ?? {});
    const isLike = (record: Record<string, unknown>) => {
      if (typeof record !== 'object' || Object.getPrototypeOf(record) !== Object.prototype) return false;
      const own = Object.keys(record);
      // Objects with an undefined field do not fit: a column has a value for every object.
      return (
        own.length === keys.length && keys.every((key, at) => key === own[at] && record[key] !== undefined)
      );
    };
    if (records.length < MANY || keys.length === 0 || !records.every(isLike)) return null;
    const columns = keys.map((key) =>
      tag(
        records.map((record) => record[key]),
        parts,
      ),
    );
    return { [TAG]: 'table', keys, columns, gaps: list.flatMap((item, at) => (item === null ? at : [])) };
  }

  /** Writes a list that repeats a few values, such as ids, so that each value is sent only once. */
  function asFew(list: readonly unknown[], parts: Uint8Array[]): object | null {
    const places = new Map<unknown, number>();
    for (const item of list) {
      if (typeof item === 'object' && item !== null) return null;
      if (!places.has(item)) places.set(item, places.size);
    }
    if (places.size * 2 > list.length) return null;
    const few = [...places.keys()].map((item) => tag(item, parts));
    return { [TAG]: 'few', few, at: list.map((item) => places.get(item)) };
  }

  function fromTable(keys: string[], columns: unknown[][], gaps: number[]): unknown[] {
    const records: unknown[] = (columns[0] ?? []).map((_, row) =>
      Object.fromEntries(keys.map((key, column) => [key, columns[column]?.[row]])),
    );
    const next = records.values();
    const isGap = new Set(gaps);
    return Array.from({ length: records.length + gaps.length }, (_, at) =>
      isGap.has(at) ? null : next.next().value,
    );
  }

  function untag(value: unknown, parts: Uint8Array[]): unknown {
    if (typeof value !== 'object' || value === null) return value;
    const { [TAG]: kind, part, record } = value as Record<string, unknown>;
    if (Object.hasOwn(value, TAG)) {
      if (kind === 'absent') return undefined;
      if (kind === 'bytes') return parts[part as number];
      if (kind === 'text') return new TextDecoder().decode(parts[part as number]);
      if (kind === 'table') {
        const { keys, columns, gaps } = value as { keys: string[]; columns: unknown[]; gaps: number[] };
        return fromTable(keys, untagEach(columns, parts) as unknown[][], gaps);
      }
      if (kind === 'few') {
        const { few, at } = value as { few: unknown[]; at: number[] };
        const things = untagEach(few, parts) as unknown[];
        return at.map((place) => things[place]);
      }
      return untagEach(record as object, parts);
    }
    return untagEach(value, parts);
  }

  function untagEach(holder: object, parts: Uint8Array[]): unknown {
    const held = holder as Record<string, unknown>;
    for (const key of Object.keys(held)) held[key] = untag(held[key], parts);
    return held;
  }

  return {
    pack(value) {
      const parts: Uint8Array[] = [];
      const text = JSON.stringify(tag(value, parts)).replace(/[\u0080-\uffff]/g, escaped);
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
