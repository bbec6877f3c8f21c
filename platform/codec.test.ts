import fc from 'fast-check';
import { expect, it } from 'vitest';
import { makeCodec } from './codec';

const codec = makeCodec();
const carried = (value: unknown) => codec.unpack(codec.pack(value));

const KEYS = ['name', 'keys', '$', '__proto__'];
const CELLS = [null, '', 0, [], {}, { $: 1 }, 'Łucja “王” \\"$": 👩‍🏫', '\ud83d', new Uint8Array([1, 2])];
const cells = fc.array(fc.constantFrom(...CELLS), { minLength: KEYS.length, maxLength: KEYS.length });
const record = (keys: string[], values: unknown[]) =>
  Object.fromEntries(keys.map((key, place) => [key, values[place]]));

it('brings a list of like records as it was, whatever stands in it or between them', () => {
  const rows = fc.array(fc.option(cells), { minLength: 9, maxLength: 12 });
  const odd = fc.constantFrom([], [undefined], [{ name: undefined }], [{ other: 1 }], [[]]);
  fc.assert(
    fc.property(fc.subarray(KEYS), rows, odd, (keys, list, last) => {
      const records = list.map((values) => values && record(keys, values));
      const sent = [...records, ...last, ...records.map((inner) => ({ inner }))];
      expect(carried(sent)).toEqual(sent);
      expect(carried(records)).toEqual(records);
    }),
    { numRuns: 50 },
  );
});

it('refuses a number that is none, also in a long list', () => {
  expect(() => codec.pack(Array.from({ length: 12 }, (_, of) => ({ points: of / 0 })))).toThrow(TypeError);
});

it('carries the scores of a class without saying each id again, and nothing outside ASCII', () => {
  const id = (of: number) => `4f87d211-0fed-44ed-8456-${of}`;
  const scores = Array.from({ length: 600 }, (_, at) => ({
    ...{ child: id(at % 35), work: id(at % 17), earned: at % 20 },
    note: at % 7 ? null : { by: 'Zoë Łuczak', on: '2026-10-14' },
  }));
  const { text } = codec.pack(scores);
  expect(text).toMatch(/^[\x20-\x7e]+$/);
  expect(text.length * 4).toBeLessThan(JSON.stringify(scores).length);
  expect(carried(scores)).toEqual(scores);
});

it.each([
  ['a file in a page’s address', 'data:,', 'JVBERi0xLjUK'],
  ['a long list of names', 'Łucja', ', "王" \ud83d\n'],
])('carries %s, letter by letter', (_what, start, more) => {
  const sent = [start + more.repeat(50_000), { $: start }];
  expect(carried(sent)).toEqual(sent);
});
