import type { DestroyOutcome } from '#shared/files/replies';
import { nowIso } from '#shared/time';
import type { BlobStore } from '../blobs/store';
import { voidRow } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { FilesError } from './error';
import { describe, linksByAttachment } from './records';

interface StoredFile {
  blob_id: string;
  voided_at: string | null;
  void_reason: string | null;
  updated_at: string;
  destroyed_at: string | null;
  destroyed_name: string | null;
}

const storedFile = (db: Db, attachmentId: string) =>
  sql<StoredFile>(
    db,
    `SELECT blob_id, voided_at, void_reason, updated_at, destroyed_at, destroyed_name
     FROM attachment WHERE id = ?`,
  ).get(attachmentId);

/**
 * Removes a file from all lists, but keeps its container, the encrypted file on the disk. If the file was removed before,
 * the first time and reason stay.
 */
export function voidAttachment(db: Db, blobs: BlobStore, attachmentId: string, reason: string): void {
  if (!reason.trim()) throw new FilesError('Removing a file needs a reason.');
  const file = storedFile(db, attachmentId);
  if (!file || file.voided_at) return;
  inTransaction(db, () => {
    voidRow(db, 'attachment', attachmentId, reason);
    blobs.void(file.blob_id, reason.trim());
  });
}

/**
 * Deletes a file from this computer. First records that it is destroyed. If the program is killed after that, the next start
 * deletes the container. In the other order, the container could be gone without a record, and every backup would find it
 * missing.
 *
 * If the disk shows afterwards that the file is still there, the record is undone.
 */
export function destroyAttachment(
  db: Db,
  blobs: BlobStore,
  attachmentId: string,
  givenReason: string,
): DestroyOutcome {
  const reason = givenReason.trim();
  if (!reason) throw new FilesError('Destroying a file needs a reason.');
  const file = storedFile(db, attachmentId);
  if (!file) throw new FilesError('That file is not in the record.');
  if (file.destroyed_at)
    throw new FilesError(
      `${file.destroyed_name ?? 'That file'} was already destroyed on ${file.destroyed_at.slice(0, 10)}. There is nothing left to destroy.`,
    );
  const { name } = describe(blobs, file.blob_id);
  const children = linksByAttachment(db, [{ id: attachmentId }])(attachmentId).filter(
    ({ student_id }) => student_id !== null,
  );

  const now = nowIso();
  inTransaction(db, () => {
    const destroyed = `destroyed_at = :now, destroy_reason = :reason,
      voided_at = coalesce(voided_at, :now), void_reason = coalesce(void_reason, :reason)`;
    sql(
      db,
      `UPDATE attachment SET ${destroyed}, destroyed_name = :name, updated_at = :now WHERE id = :attachmentId`,
    ).run({ attachmentId, name, reason, now });
    sql(db, `UPDATE blob SET ${destroyed} WHERE id = :blobId`).run({ blobId: file.blob_id, reason, now });
  });
  const { wasPresent, absent } = blobs.destroy(file.blob_id);
  if (!absent) {
    takeBack(db, attachmentId, file);
    throw new FilesError(
      `${name} is still on this computer: it did not let Orvane delete the file. Nothing about it has changed. Close any program that has it open and try again.`,
    );
  }
  const wasShared = file.voided_at === null && children.length > 1;
  return {
    name,
    destroyedAt: now,
    wasPresent,
    alsoRemovedFrom: wasShared ? children.map(({ goesBy }) => goesBy) : [],
  };
}

function takeBack(db: Db, attachmentId: string, { blob_id: blobId, ...before }: StoredFile): void {
  const stillThere = `voided_at = :voided_at, void_reason = :void_reason, destroyed_at = NULL, destroy_reason = NULL`;
  inTransaction(db, () => {
    sql(
      db,
      `UPDATE attachment SET ${stillThere}, destroyed_name = NULL, updated_at = :updated_at WHERE id = :attachmentId`,
    ).run({ ...before, attachmentId });
    sql(db, `UPDATE blob SET ${stillThere} WHERE id = :blobId`).run({ ...before, blobId });
  });
}
