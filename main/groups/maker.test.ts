/*
 * Tests the random helpers and the making of groups with plain lists of ids and no database.
 * Seeded random sources make nearly all runs repeatable; only the shuffle test also uses the real
 * source. Where chance could hide a mistake, a test repeats the deal over many seeds and checks a
 * rule that must hold for each of them. The expected sizes and level sums follow from the costs in
 * `deal`, so a change to those weights can break them.
 */
import { expect, it } from 'vitest';
import type { Level } from '#shared/groups/kinds';
import type { PairConstraint } from '#shared/groups/replies';
import { randomFrom } from '../../sample/random';
import { clusterFor, type GroupRequest, groupCountFor, makeGroups, pairKey } from './maker';
import { shuffle, systemRandom, weightedPick } from './random';

const seeded = (seed: number) => randomFrom(String(seed)).next;
/**
 * The padding makes text order equal to list order: without it, `c10` would sort before `c2`, and
 * the sorted groups could not be compared with this list.
 */
const children = (count: number) =>
  Array.from({ length: count }, (_, at) => `c${String(at).padStart(2, '0')}`);
const apart = (a: string, b: string): PairConstraint => ({ a, b, kind: 'keep-apart' });
const together = (a: string, b: string): PairConstraint => ({ a, b, kind: 'keep-together' });
const make = (request: Partial<GroupRequest> & { studentIds: string[] }, seed = 1) =>
  makeGroups({ mode: 'random', ...request }, seeded(seed));
const sizes = (groups: string[][]) => groups.map(({ length }) => length);

it.each([
  ['a seeded source', seeded(7)],
  ['the source of the program', systemRandom],
])('shuffles into every order equally often, from %s', (_, rng) => {
  const items = ['a', 'b', 'c', 'd'];
  const orders = new Map<string, number>();
  for (let run = 0; run < 24_000; run += 1) {
    const order = shuffle(items, rng).join('');
    orders.set(order, (orders.get(order) ?? 0) + 1);
  }
  // There are 24 orders of four items, so 24,000 runs should give each about 1000 times. An order
  // that never came up is missing from this sum, which is why the number of orders is checked as
  // well.
  const chiSquare = [...orders.values()].reduce((sum, times) => sum + (times - 1000) ** 2 / 1000, 0);
  expect(orders.size).toBe(24);
  // A fair shuffle exceeds this limit only once in 10 million runs.
  expect(chiSquare).toBeLessThan(77);
  // `shuffle` must leave its input as it was.
  expect(items).toEqual(['a', 'b', 'c', 'd']);
});

it.each([
  [[0, 0, 0], 0.5, 'b'],
  [[0, 1, 0], 0.999, 'b'],
  [[-5, 0, 1], 0, 'c'],
  [[1, 1, 2], 0.49, 'b'],
  [[1, 1, 2], 0.5, 'c'],
])('picks by the weights %j: at %f comes %s', (weights, roll, picked) => {
  expect(weightedPick(['a', 'b', 'c'], weights, () => roll)).toBe(picked);
  // `pickOne` in the picker relies on this undefined and turns it into null.
  expect(weightedPick([], [], () => roll)).toBeUndefined();
});

it('works out how many groups there are', () => {
  expect(groupCountFor(10, { groupSize: 4 })).toBe(3);
  // The size wins over the count: groups of 50 give one group for 10 children, not four.
  expect(groupCountFor(10, { groupSize: 50, groupCount: 4 })).toBe(1);
  expect(groupCountFor(25, { groupCount: 30 })).toBe(25);
  // An empty class returns 0 before the sizing is looked at, so a missing size and count do not
  // throw here.
  expect(groupCountFor(0, {})).toBe(0);
  expect(() => groupCountFor(10, { groupSize: 0 })).toThrow('A group needs at least one student.');
  expect(() => groupCountFor(10, { groupCount: 0 })).toThrow('There must be at least one group.');
  expect(() => groupCountFor(10, {})).toThrow('Choose a group size or a number of groups.');
});

it('deals everybody into even groups, and differently each time', () => {
  const studentIds = children(25);
  const { groups, unsatisfied } = make({ studentIds, groupSize: 4 });
  // 25 children in groups of 4 need 7 groups. Each child joins the smallest group, the first one
  // on a tie, so the four extra children land in the first four groups.
  expect(sizes(groups)).toEqual([4, 4, 4, 4, 3, 3, 3]);
  expect(groups.flat().sort()).toEqual(studentIds);
  expect(unsatisfied).toEqual([]);
  expect(make({ studentIds, groupSize: 4 }, 2).groups).not.toEqual(groups);
});

it('keeps friends of friends together, whatever the size of their group', () => {
  const studentIds = children(10);
  const [a = '', b = '', c = '', d = '', e = ''] = studentIds;
  // The links are out of order and in both directions, so the clusters have to be merged through
  // their roots. The pair with `absent` is ignored, because that id is not in the class.
  const constraints = [together(d, e), together(a, b), together(c, b), together(c, d), together(e, 'absent')];
  expect(clusterFor(studentIds, constraints)[0]).toEqual([a, b, c, d, e]);
  const { groups } = make({ studentIds, constraints, groupSize: 4 });
  // The cluster of five is the largest, so it is placed first and fills group one beyond the size
  // of 4. The other five children then alternate between the two smaller groups, which gives 3 and
  // 2.
  expect(sizes(groups)).toEqual([5, 3, 2]);
  expect(groups[0]).toEqual([a, b, c, d, e]);
});

it('keeps apart whom it can, and names the pairs that it could not', () => {
  const studentIds = children(24);
  const [a = '', b = '', c = ''] = studentIds;
  const triangle = [apart(a, b), apart(b, c), apart(c, a)];
  for (let seed = 0; seed < 200; seed += 1) {
    const { groups, unsatisfied } = make({ studentIds, constraints: triangle, groupCount: 3 }, seed);
    expect(unsatisfied).toEqual([]);
    // Each child of the triangle has only two others to avoid, so one of the three groups is
    // always open.
    for (const group of groups) expect(group.filter((id) => [a, b, c].includes(id))).toHaveLength(1);
  }

  // With two groups, `a` and `c` have to share one, since `b` must be apart from both. Balancing levels would separate them.
  const chain = [apart(a, b), apart(b, c)];
  // In balanced mode `a` and `c` are dealt first. For the second of them, an empty group costs 10
  // × 3 = 30, but the group of the other costs 10 × 6 + 1 = 61. So they part, `b` finds no open
  // group, and only a further deal that places the broken pair first can succeed.
  const levels = new Map([a, c].map((id) => [id, 3 as const]));
  for (const mode of ['random', 'balanced', 'minimize-repeats'] as const)
    for (let seed = 0; seed < 100; seed += 1) {
      const { groups, unsatisfied } = make(
        { studentIds, constraints: chain, levels, mode, groupCount: 2 },
        seed,
      );
      expect([unsatisfied, groups.flat().length]).toEqual([[], 24]);
      expect(groups.some((group) => group.includes(b) && (group.includes(a) || group.includes(c)))).toBe(
        false,
      );
    }

  // Three children who must all be apart cannot fit into two groups. All 21 deals run, and the
  // best still breaks one pair.
  const two = make({ studentIds, constraints: triangle, groupCount: 2 });
  expect(two.unsatisfied).toHaveLength(1);
  // The default only satisfies the type checker, since the length was checked just before.
  const [broken = apart('', '')] = two.unsatisfied;
  expect(two.groups.some((group) => group.includes(broken.a) && group.includes(broken.b))).toBe(true);

  // Keeping together wins. The pair forms one cluster, and `deal` reports it as unsatisfied before
  // it places anybody.
  const contradiction = [together(a, b), apart(b, a)];
  expect(make({ studentIds, constraints: contradiction, groupSize: 4 }).unsatisfied).toEqual([apart(b, a)]);
});

it('evens out the levels of a class, tagged as a whole or in part', () => {
  const levelled = (levels: Level[], groupCount: number, untagged = 0) => {
    const studentIds = children(levels.length + untagged);
    const tags = new Map(levels.map((level, at) => [studentIds[at] as string, level]));
    const { groups } = make({ studentIds, levels: tags, mode: 'balanced', groupCount });
    // The sum of levels in each group, where an untagged child adds 0.
    return {
      sizes: sizes(groups),
      levels: groups.map((group) => group.reduce((n, id) => n + (tags.get(id) ?? 0), 0)),
    };
  };
  expect(levelled([3, 3, 2, 2, 1, 1], 2).levels).toEqual([6, 6]);
  expect(levelled([3, 3, 2, 2, 1, 1], 3).levels).toEqual([4, 4, 4]);
  const half = levelled([3, 3, 3, 2, 2, 2, 2, 2, 1, 1, 1, 1], 6, 12);
  expect(half.sizes).toEqual([4, 4, 4, 4, 4, 4]);
  // The tags add up to 23, which six groups cannot share equally. The best is five groups with 4
  // and one with 3, a difference of 1.
  expect(Math.max(...half.levels) - Math.min(...half.levels)).toBeLessThanOrEqual(1);
});

it('would rather make an uneven group than bring two children together again', () => {
  const studentIds = ['a', 'b', 'c', 'd'];
  // `a`, `b` and `d` have all met each other, so only `c` can join somebody without a repeat. A
  // repeat costs 1000 and a member already in the group costs 1, so size never outweighs it here.
  const pairHistory = new Map(
    [pairKey('b', 'a'), pairKey('a', 'd'), pairKey('d', 'b')].map((pair) => [pair, 1]),
  );
  // Returns the groups in which two of `a`, `b` and `d` meet again. There should be none.
  const met = (seed: number) =>
    make({ studentIds, pairHistory, mode: 'minimize-repeats', groupCount: 3 }, seed).groups.filter(
      (group) => group.filter((id) => id !== 'c').length > 1,
    );
  for (let seed = 0; seed < 50; seed += 1) expect(met(seed)).toEqual([]);
});
