/*
 * Keeps the list of stations of each class in the database. Seeding and creating both end in
 * `addStation`, which checks nothing itself, so its callers first make sure that the class's year
 * is open and the name is free. Names and places are compared with the full list, including
 * stations that are switched off.
 */
import { randomUUID } from 'node:crypto';
import type { Station } from '#shared/live/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { LiveError } from './error';

/**
 * Reads and writes the stations through which a class rotates. An unused station is switched off, not deleted, so it keeps
 * its place.
 */

const DEFAULT_STATIONS = ['Teacher table', 'Independent work', 'Partner work', 'Technology'];

export function listStations(db: Db, sectionId: string, includeInactive = false): Station[] {
  // The database holds `active` as a number, hence the row type and the conversion at the end. The
  // second parameter is 1 or 0, and 1 lets every station of the class through.
  return sql<Omit<Station, 'active'> & { active: number }>(
    db,
    'SELECT id, name, sort, active FROM station WHERE section_id = ? AND (active = 1 OR ?) ORDER BY sort, name',
  )
    .all(sectionId, Number(includeInactive))
    .map((station) => ({ ...station, active: station.active === 1 }));
}

/** Adds the default stations that the class does not have. Returns how many were added. */
export function seedStations(db: Db, sectionId: string): number {
  assertClassYearOpen(db, sectionId);
  // Stations that are switched off count as held. Otherwise seeding would add a second one of the
  // same name.
  const held = new Set(listStations(db, sectionId, true).map(({ name }) => name));
  // A missing station gets its place in the default list as its sort. If the class has only
  // “Partner work”, the others are added with 0, 1 and 3.
  const missing = [...DEFAULT_STATIONS.entries()].filter(([, name]) => !held.has(name));
  inTransaction(db, () => {
    for (const [sort, name] of missing) addStation(db, { sectionId, name, sort });
  });
  return missing.length;
}

export function createStation(db: Db, sectionId: string, name: string): Station {
  assertClassYearOpen(db, sectionId);
  const stations = listStations(db, sectionId, true);
  // The -1 makes the first station of an empty class start at 0. With sorts 0 and 3 the next is 4,
  // so gaps are not filled.
  const sort = Math.max(-1, ...stations.map((station) => station.sort)) + 1;
  return addStation(db, { sectionId, name: freeName(stations, name), sort });
}

function addStation(db: Db, station: Pick<Station, 'name' | 'sort'> & { sectionId: string }): Station {
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO station (id, section_id, name, sort, created_at, updated_at)
     VALUES (:id, :sectionId, :name, :sort, :now, :now)`,
  ).run({ ...station, id, now: nowIso() });
  return { id, name: station.name, sort: station.sort, active: true };
}

export function updateStation(
  db: Db,
  stationId: string,
  { name, active }: { name?: string; active?: boolean },
): void {
  const of = sql<{ sectionId: string }>(db, 'SELECT section_id AS sectionId FROM station WHERE id = ?').get(
    stationId,
  );
  if (!of) throw new LiveError('That station no longer exists.');
  assertClassYearOpen(db, of.sectionId);
  // The station itself is left out, so that it can be saved again under its own name.
  const others = listStations(db, of.sectionId, true).filter(({ id }) => id !== stationId);
  // Null means “not given” and keeps the stored value. Switching off arrives as 0, which is not
  // null, and so takes effect.
  sql(
    db,
    `UPDATE station SET name = COALESCE(:name, name), active = COALESCE(:active, active), updated_at = :now
     WHERE id = :stationId`,
  ).run({
    stationId,
    name: name === undefined ? null : freeName(others, name),
    active: active === undefined ? null : Number(active),
    now: nowIso(),
  });
}

function freeName(stations: Station[], typed: string): string {
  const name = typed.trim();
  if (!name) throw new LiveError('A station needs a name.');
  // The comparison comes after trimming and respects case: “ Technology ” clashes with
  // “Technology”, but “technology” does not.
  if (stations.some((station) => station.name === name))
    throw new LiveError(`This class already has a station called “${name}”.`);
  return name;
}
