import type { GroupMode, Level } from '#shared/groups/kinds';
import type { PairConstraint } from '#shared/groups/replies';
import { GroupError } from './error';
import { type RandomSource, shuffle } from './random';

/** Divides a class into groups, without using the database. */

/** The size of a group or the number of groups. If both are given, only the size counts. */
export interface GroupSizing {
  groupSize?: number | null;
  groupCount?: number | null;
}

export interface GroupRequest extends GroupSizing {
  studentIds: string[];
  mode: GroupMode;
  constraints?: PairConstraint[];
  /** The level tags of one subject. A child without a tag counts as 0. */
  levels?: ReadonlyMap<string, Level>;
  /** The number of recent days on which each pair shared a group, by `pairKey`. */
  pairHistory?: ReadonlyMap<string, number>;
}

interface MadeGroups {
  groups: string[][];
  /** The pairs who should be kept apart, but share a group. */
  unsatisfied: PairConstraint[];
}

export const pairKey = (a: string, b: string) => (a < b ? `${a}|${b}` : `${b}|${a}`);

/** Returns the `pairKey` of every two children who share a group. */
export const pairsIn = (groups: string[][]): string[] =>
  groups.flatMap((group) => group.flatMap((a, at) => group.slice(at + 1).map((b) => pairKey(a, b))));

/** Returns how often two children shared a group. The keys of `history` are from `pairKey`. */
export const togetherCount = (history: ReadonlyMap<string, number>, a: string, b: string): number =>
  history.get(pairKey(a, b)) ?? 0;

export function groupCountFor(total: number, { groupSize, groupCount }: GroupSizing): number {
  if (total === 0) return 0;
  if (groupSize != null) {
    if (groupSize < 1) throw new GroupError('A group needs at least one student.');
    return Math.ceil(total / groupSize);
  }
  if (groupCount != null) {
    if (groupCount < 1) throw new GroupError('There must be at least one group.');
    return Math.min(groupCount, total);
  }
  throw new GroupError('Choose a group size or a number of groups.');
}

/** Returns the children in clusters that must stay together. If A stays with B and B with C, all three form one cluster. */
export function clusterFor(studentIds: string[], constraints: PairConstraint[]): string[][] {
  const parent = new Map(studentIds.map((id) => [id, id]));
  const rootOf = (id: string): string => {
    const above = parent.get(id) ?? id;
    if (above === id) return id;
    const root = rootOf(above);
    parent.set(id, root);
    return root;
  };
  for (const { a, b, kind } of constraints)
    if (kind === 'keep-together' && parent.has(a) && parent.has(b)) parent.set(rootOf(a), rootOf(b));

  const clusters = new Map<string, string[]>();
  for (const id of studentIds) clusters.set(rootOf(id), [...(clusters.get(rootOf(id)) ?? []), id]);
  return [...clusters.values()];
}

interface Group {
  members: string[];
  levels: number;
}

/** How many more times, at most, `makeGroups` tries while children who should be kept apart share a group. */
const MORE_DEALS = 20;

/** Tries again while children who should be kept apart share a group. The next try places these children first. */
export function makeGroups(request: GroupRequest, rng: RandomSource): MadeGroups {
  const goFirst = new Set<string>();
  let best = deal(request, goFirst, rng);
  let last = best;
  for (let more = 0; more < MORE_DEALS && best.unsatisfied.length > 0; more += 1) {
    for (const { a, b } of last.unsatisfied) goFirst.add(a).add(b);
    last = deal(request, goFirst, rng);
    if (last.unsatisfied.length < best.unsatisfied.length) best = last;
  }
  return best;
}

function deal(request: GroupRequest, goFirst: ReadonlySet<string>, rng: RandomSource): MadeGroups {
  const { studentIds, mode, constraints = [], levels = new Map(), pairHistory = new Map() } = request;
  const apart = constraints.filter(({ kind }) => kind === 'keep-apart');
  const mustPart = new Set(apart.map(({ a, b }) => pairKey(a, b)));
  const between = (some: string[], others: string[]) =>
    apart.filter(
      ({ a, b }) => (some.includes(a) && others.includes(b)) || (some.includes(b) && others.includes(a)),
    );
  const levelsOf = (cluster: string[]) => cluster.map((id) => levels.get(id) ?? 0);

  const clusters = clusterFor(studentIds, constraints);
  const unsatisfied = clusters.flatMap((cluster) => between(cluster, cluster));
  const groups = Array.from(
    { length: groupCountFor(studentIds.length, request) },
    (): Group => ({ members: [], levels: 0 }),
  );

  // The clusters that are hardest to place come first. Equally hard ones stay in shuffled order, since sorting is stable.
  const hardest = (cluster: string[]) => {
    if (cluster.some((id) => goFirst.has(id))) return Number.MAX_SAFE_INTEGER;
    return mode === 'balanced' ? Math.max(...levelsOf(cluster)) : cluster.length;
  };
  for (const cluster of shuffle(clusters, rng).sort((a, b) => hardest(b) - hardest(a))) {
    const level = levelsOf(cluster).reduce((sum, each) => sum + each, 0);
    const pairsWith = ({ members }: Group) =>
      members.flatMap((member) => cluster.map((id) => pairKey(member, id)));
    const cost = (group: Group) => {
      const repeats =
        mode === 'minimize-repeats'
          ? pairsWith(group).reduce((sum, pair) => sum + (pairHistory.get(pair) ?? 0), 0)
          : 0;
      // Children without a level cannot balance the levels, so they join the smallest group.
      const imbalance = mode === 'balanced' && level > 0 ? group.levels + level : 0;
      return 1000 * repeats + 10 * imbalance + group.members.length;
    };

    const open = groups.filter((group) => !pairsWith(group).some((pair) => mustPart.has(pair)));
    const group = cheapest(open, cost) ?? cheapest(groups, ({ members }) => members.length);
    if (!group) continue;
    if (open.length === 0) unsatisfied.push(...between(cluster, group.members));
    group.members.push(...cluster);
    group.levels += level;
  }
  return { groups: groups.map(({ members }) => members).filter(({ length }) => length > 0), unsatisfied };
}

/** Returns the group with the lowest cost, and the first one if several are equal. */
function cheapest(groups: Group[], cost: (group: Group) => number): Group | undefined {
  const costs = groups.map(cost);
  return groups[costs.indexOf(Math.min(...costs))];
}
