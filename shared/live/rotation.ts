/* The board keeps only how often everybody moved on; who stands where follows from that. */

export interface Arrangement<Station, Group> {
  cells: { station: Station; group: Group | null }[];
  /** More groups than stations: they stay out at every position, so that no station holds two. */
  waiting: Group[];
}

export function arrangement<Station, Group>(
  groups: readonly Group[],
  stations: readonly Station[],
  position: number,
): Arrangement<Station, Group> {
  const places = groups.map((_, group) => stationFor(group, stations.length, position));
  return {
    cells: stations.map((station, at) => ({ station, group: groups[places.indexOf(at)] ?? null })),
    waiting: groups.filter((_, group) => places[group] === null),
  };
}

export function stationFor(group: number, stations: number, position: number): number | null {
  if (group >= stations) return null;
  return (((group + position) % stations) + stations) % stations;
}

/** Every group has been at every station. */
export const roundsComplete = (position: number, stations: number): boolean =>
  stations > 0 && position >= stations;

/** Back one, from the first place, stays there. */
export const advance = (position: number, by = 1): number => Math.max(0, position + by);
