/*
 * Runs frames through the projector's key filter and compares what is kept with what is reported
 * as removed. Frames that hold a forbidden key are tried both ways: the default call returns a
 * reduced copy, and the strict call throws with the same keys in its message.
 */
import { expect, it } from 'vitest';
import { PRESENTATION_SURFACE_IDS } from './kinds';
import {
  ALL_SURFACES,
  BLANK_FRAME,
  NAME_KEYS,
  NEVER_SAFE,
  PRESENTATION_SURFACES,
  type PresentationFrame,
  presentationSafe,
} from './surfaces';

it('knows the surfaces that the channel lets through, and none of them describes a child', () => {
  // The order counts too, so a new surface has to stand at the same place in both lists.
  expect(ALL_SURFACES).toEqual(PRESENTATION_SURFACE_IDS);
  expect(PRESENTATION_SURFACES.flatMap(({ keys }) => keys).filter((key) => NEVER_SAFE.has(key))).toEqual([]);
  const naming = PRESENTATION_SURFACES.filter(({ keys }) => NAME_KEYS.some((key) => keys.includes(key)));
  // Another surface that lists `name` or `names` fails here until it is added on purpose.
  expect(naming.map(({ id }) => id)).toEqual(['rotation-board', 'groups', 'job-board', 'picker']);
});

// The label about an allergy passes because only keys are checked, never the texts in them.
it.each<PresentationFrame>([
  { surface: 'timer' },
  { surface: 'now-next', now: null, next: { label: 'has an allergy', start: '10:15' } },
  { surface: 'groups', columns: [{ label: 'Owls', names: ['Ana', 'Benny'] }] },
])('lets %j pass', (frame) => {
  expect(presentationSafe(frame.surface, frame, { strict: true })).toEqual({ payload: frame, stripped: [] });
});

// A key found twice is reported once, and nothing inside a refused key is visited, so the `note`
// in `iep` is not reported. `JSON.parse` is needed for the last frame: it makes `__proto__` an
// ordinary key, whereas an object literal would set the prototype.
it.each<[PresentationFrame, string[], object]>([
  [{ surface: 'timer', name: 'Ana', clock: '0:10' }, ['name'], { clock: '0:10' }],
  [
    {
      surface: 'rotation-board',
      cells: [[{ studentId: 'a', names: [] }], { iep: { note: 'x' }, studentId: 'b' }],
    },
    ['studentId', 'iep'],
    { cells: [[{ names: [] }], {}] },
  ],
  [JSON.parse('{ "surface": "picker", "__proto__": { "name": "Ana" } }'), ['__proto__'], {}],
])('takes from %j the keys %j, or refuses it whole', (frame, stripped, kept) => {
  const before = JSON.stringify(frame);
  const { surface } = frame;
  expect(presentationSafe(surface, frame)).toEqual({ payload: { surface, ...kept }, stripped });
  expect(() => presentationSafe(surface, frame, { strict: true })).toThrow(
    `Blocked from the projector: "${surface}" may not render ${stripped.join(', ')}. A projector surface`,
  );
  expect(JSON.stringify(frame)).toBe(before);
});

it('shows nothing of a surface it does not know', () => {
  const frame: PresentationFrame = { surface: 'picker', name: 'Ana' };
  expect(presentationSafe('roster', frame).payload).toEqual(BLANK_FRAME);
  expect(() => presentationSafe('roster', frame, { strict: true })).toThrow(
    'may not render <unregistered surface>.',
  );
});
