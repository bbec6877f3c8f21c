import { expect, it } from 'vitest';
import type { Accommodation } from './replies';
import { describeDesignation, seatingSuggestions } from './rules';

it.each([
  ['rti', null, 3, 'RTI tier 3'],
  ['ell', 'Level 3', null, 'ELL (Level 3)'],
  ['ell', '', null, 'ELL'],
  ['iep', 'left over from another kind', null, 'IEP'],
  ['other', 'Health plan', null, 'Health plan'],
] as const)('names %s with label %j and tier %j', (kind, label, rtiTier, name) => {
  expect(describeDesignation({ kind, label, rtiTier })).toBe(name);
});

it.each<[string, Partial<Accommodation>, string[]]>([
  ['Seat near the FRONT, away from the door', {}, ['needs-front', 'needs-door']],
  ['Standing desk at the back', {}, ['needs-aisle']],
  ['May leave the room', {}, ['needs-aisle']],
  ['Lip-reads, so preferential seating', {}, ['needs-front']],
  ['Be upfront, so that she understands', {}, []],
  ['Near the board', { category: 'testing' }, []],
  ['Near the board', { until: '2026-10-05' }, []],
])('suggests a seat from "%s" %j', (detail, other, kinds) => {
  const accommodation: Accommodation = {
    ...{ id: 'a', studentId: 'ana', category: 'seating', detail },
    ...{ from: '2026-09-01', until: null, includeForSubs: false, ...other },
  };
  expect(seatingSuggestions([accommodation], '2026-10-05').map(({ kind }) => kind)).toEqual(kinds);
});
