import { randomUUID } from 'node:crypto';
import { PACKET_PAGES, type PacketPage } from '#shared/subfolder/kinds';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { SubFolderError } from './error';

/** Returns for each page whether the packet of the class contains it. A page is included until the teacher turns it off. */
export function packetPreferences(db: Db, sectionId: string): Record<PacketPage, boolean> {
  const stored = sql<{ page: string; included: 0 | 1 }>(
    db,
    'SELECT page, included FROM sub_packet_pref WHERE section_id = ?',
  ).all(sectionId);
  const left = new Set(stored.filter(({ included }) => included === 0).map(({ page }) => page));
  return Object.fromEntries(PACKET_PAGES.map((page) => [page, !left.has(page)])) as Record<
    PacketPage,
    boolean
  >;
}

export function setPacketPreference(db: Db, sectionId: string, page: string, included: boolean): void {
  if (!PACKET_PAGES.some((known) => known === page))
    throw new SubFolderError(`"${page}" is not a packet page.`);
  sql(
    db,
    `INSERT INTO sub_packet_pref (id, section_id, page, included, updated_at)
     VALUES (:id, :sectionId, :page, :included, :now)
     ON CONFLICT (section_id, page) DO UPDATE SET included = excluded.included, updated_at = excluded.updated_at`,
  ).run({ id: randomUUID(), sectionId, page, included: Number(included), now: nowIso() });
}
