/*
 * The rotation board stores only how many times the groups have moved to their next station. From this number, these
 * functions compute which group is at which station.
 */

export interface Arrangement<Station, Group> {
  cells: { station: Station; group: Group | null }[];
  /** If there are more groups than stations, the last groups never get a station. So no station ever has two groups. */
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

/** Whether every group has been at every station. Groups that never get a station do not count. */
export const roundsComplete = (position: number, stations: number): boolean =>
  stations > 0 && position >= stations;

/** From the first position, a step back changes nothing. */
export const advance = (position: number, by = 1): number => Math.max(0, position + by);
