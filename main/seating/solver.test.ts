import { describe, expect, it } from 'vitest';
import type { ConstraintKind } from '#shared/groups/kinds';
import { NEED_KINDS } from '#shared/seating/kinds';
import { randomFrom } from '../../sample/random';
import { diagnose } from './diagnosis';
import { violationsIn } from './rules';
import { arrangeSeats, type SeatingRequest } from './solver';
import { roomOfTables, solvableClass } from './testing';

const named = (id: string) => id;
const pair = (kind: ConstraintKind, a: string, b: string) => ({ a, b, kind });
const request = (given: Partial<SeatingRequest>): SeatingRequest => ({
  ...{ studentIds: [], seats: roomOfTables(2, 3, 1), pairs: [], needs: [] },
  ...given,
});
const arrange = (given: Partial<SeatingRequest>, seed = '1') =>
  arrangeSeats(request(given), randomFrom(seed).next);
const broken = (seating: ReadonlyMap<string, string>, { seats, ...rules }: SeatingRequest) =>
  violationsIn(seating, new Map(seats.map((seat) => [seat.id, seat])), rules, named);

/** Tries every way to put the children on the seats. */
function canBeSeated(small: SeatingRequest, seated: [string, string][] = []): boolean {
  const child = small.studentIds[seated.length];
  if (child === undefined) return broken(new Map(seated), small).length === 0;
  return small.seats.some(
    ({ id }) => seated.every(([, taken]) => taken !== id) && canBeSeated(small, [...seated, [child, id]]),
  );
}

describe('seating a class', () => {
  it('finds a way exactly when there is one, whatever is asked for those who get no seat', () => {
    const counts = { found: 0, none: 0 };
    for (let turn = 0; turn < 250; turn += 1) {
      const random = randomFrom(`small room ${turn}`);
      const seats = random.pick([roomOfTables(3, 1, 2), roomOfTables(2, 1, 3), roomOfTables(1, 1, 6)]);
      const studentIds = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'].slice(0, random.whole(4, 8));
      const some = (count: number) => Array.from({ length: random.whole(1, count) });
      const small = request({
        ...{ studentIds, seats },
        pairs: some(5).map(() => {
          const [a = '', b = ''] = random.some(studentIds, 2);
          return pair(random.pick(['keep-apart', 'keep-together']), a, b);
        }),
        needs: some(4).map(() => ({ studentId: random.pick(studentIds), kind: random.pick(NEED_KINDS) })),
      });
      const { ok, seating } = arrangeSeats(small, random.next);
      const seated = studentIds.slice(0, seats.length);
      expect(ok, JSON.stringify(small)).toBe(canBeSeated({ ...small, studentIds: seated }));
      expect(ok ? broken(seating, small) : []).toEqual([]);
      counts[ok ? 'found' : 'none'] += 1;
    }
    expect(Math.min(...Object.values(counts))).toBeGreaterThan(50);
  });

  it('fills a whole room of 32 whenever its rules allow it', () => {
    for (const seats of [roomOfTables(4, 4, 2), roomOfTables(4, 2, 4), roomOfTables(4, 1, 8)])
      for (let seed = 0; seed < 60; seed += 1) {
        const rng = randomFrom(`full room ${seed}`).next;
        const full = solvableClass(seats, { together: 6, apart: 6, needs: 6, pinned: 4 }, rng);
        const { ok, seating, unseated } = arrangeSeats(full, rng);
        expect({ ok, unseated, seated: new Set(seating.values()).size }).toEqual({
          ...{ ok: true, unseated: [], seated: 32 },
        });
        expect(broken(seating, full)).toEqual([]);
        for (const [child, seat] of full.pinned) expect(seating.get(child)).toBe(seat);
      }
  });

  it('leaves over the last of the list, and takes a pin as it is', () => {
    const many = Array.from({ length: 8 }, (_, index) => `c${index}`);
    expect(arrange({ studentIds: many })).toMatchObject({ ok: true, unseated: ['c6', 'c7'] });
    expect(arrange({ studentIds: many, seats: [] })).toEqual({
      ...{ ok: true, seating: new Map(), unseated: many },
    });
    const seats = roomOfTables(1, 1, 4);
    const apart = request({
      ...{ seats, studentIds: ['a', 'b', 'c'], pairs: [pair('keep-apart', 'a', 'b')] },
      pinned: new Map([
        ['a', 't0.0'],
        ['b', 't0.1'],
        ['c', 'in another room'],
        ['gone', 't0.3'],
      ]),
    });
    const { ok, seating } = arrange(apart);
    expect([ok, seating.get('c'), seating.get('gone')]).toEqual([true, 't0.2', 't0.3']);
    expect(broken(seating, apart)).toMatchObject([
      { studentIds: ['a', 'b'], message: 'a and b are meant to be kept apart.' },
    ]);
  });
});

describe('what stands in the way', () => {
  const clashes = (given: Partial<SeatingRequest>) => {
    expect(arrange(given).ok).toBe(false);
    return diagnose(request(given), randomFrom('1').next, named).map(({ message, rules }) => [
      rules.length,
      message,
    ]);
  };
  const five = ['a', 'b', 'c', 'd', 'e'];
  const together = (...children: string[]) =>
    children.slice(1).map((child, index) => pair('keep-together', children[index] ?? '', child));

  it.each<[string, Partial<SeatingRequest>, [number, string | RegExp][]]>([
    [
      'too few seats of a kind',
      { studentIds: five, needs: five.map((studentId) => ({ studentId, kind: 'needs-front' })) },
      [
        [
          5,
          '5 students need seats near the front, and this layout has 3. Add seats near the front to the layout, or drop one of these.',
        ],
      ],
    ],
    [
      'too many who sit together, two of whom must not',
      {
        ...{ studentIds: five, seats: roomOfTables(2, 1, 3) },
        pairs: [...together('a', 'b', 'c', 'd'), pair('keep-apart', 'b', 'a')],
      },
      [
        [
          3,
          '4 students must all sit together, and no group of seats in this layout seats more than 3 side by side.',
        ],
        [2, 'b and a are recorded as both keep-apart and keep-together.'],
      ],
    ],
    [
      'rules of which any may go',
      {
        ...{ studentIds: five, seats: roomOfTables(3, 1, 2), pairs: together('a', 'b') },
        needs: [
          { studentId: 'a', kind: 'needs-front' },
          { studentId: 'b', kind: 'needs-door' },
          { studentId: 'c', kind: 'needs-aisle' },
        ],
      },
      [
        [
          3,
          'No arrangement satisfies every rule. Dropping any one of these would make it possible: a must sit with b; a needs to be near the front; b needs to be near the door.',
        ],
      ],
    ],
    [
      'rules that clash twice over',
      {
        ...{ studentIds: five, seats: roomOfTables(1, 1, 5) },
        pairs: [pair('keep-apart', 'a', 'b'), pair('keep-apart', 'c', 'd')],
      },
      [
        [
          2,
          'No arrangement satisfies every rule, and no single rule is to blame — they only conflict together. Try removing two, or add seats to the layout.',
        ],
      ],
    ],
  ])('is %s', (_, given, expected) => {
    expect(clashes(given)).toEqual(expected);
  });
});
