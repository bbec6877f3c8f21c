import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';

/**
 * Marks files as destroyed that no record refers to. Earlier versions could be killed between storing a file and filing it.
 * No screen shows such a file, but every backup contained it. Its container is deleted right afterwards, by `sweepOrphans`.
 */
export function releaseUnfiled(db: Db): void {
  sql(
    db,
    `UPDATE blob SET destroyed_at = :now, destroy_reason = :reason,
       voided_at = coalesce(voided_at, :now), void_reason = coalesce(void_reason, :reason)
     WHERE destroyed_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM attachment WHERE blob_id = blob.id)
       AND id NOT IN (SELECT photo_blob_id FROM student WHERE photo_blob_id IS NOT NULL)`,
  ).run({ now: nowIso(), reason: 'It was never filed.' });
}
