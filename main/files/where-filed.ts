import { joinWithAnd } from '#shared/text/sentence';
import type { BlobStore } from '../blobs/store';
import { type Db, sql } from '../db/sql';
import { describe, filedUnder, linksByAttachment } from './records';

/**
 * Describes files so that a teacher can find those that are missing or damaged: “letter.pdf”, filed for Emma Nguyen on
 * 2026-09-14 at 10:32. The name can be lost with the file, and then the place and time help.
 */
export function whereFiled(db: Db, blobs: BlobStore, blobIds: readonly string[]): string[] {
  const files = sql<{ id: string | null; blobId: string; at: string }>(
    db,
    `SELECT attachment.id, blob.id AS blobId, coalesce(attachment.created_at, blob.created_at) AS at
     FROM blob LEFT JOIN attachment ON attachment.blob_id = blob.id
     WHERE blob.id IN (SELECT value FROM json_each(?)) ORDER BY at`,
  ).all(JSON.stringify(blobIds));
  const linksOf = linksByAttachment(
    db,
    files.flatMap(({ id }) => (id ? [{ id }] : [])),
  );
  return files.map(({ id, blobId, at }) => {
    const places = id ? linksOf(id).map((link) => filedUnder(link).name) : [];
    const [day, time = ''] = at.split('T');
    const place = places.length > 0 ? ` for ${joinWithAnd(places)}` : '';
    return `“${describe(blobs, blobId).name}”, filed${place} on ${day} at ${time.slice(0, 5)}`;
  });
}
