import type { BlobStore } from '../blobs/store';
import { type Db, sql } from '../db/sql';

/** Returns null if there is no photo, or if it cannot be read. */
export function photoDataUri(blobs: BlobStore | undefined, blobId: string | null): string | null {
  if (!blobs || !blobId) return null;
  try {
    const { metadata, data } = blobs.read(blobId);
    return `data:${metadata.mime};base64,${Buffer.from(data).toString('base64')}`;
  } catch {
    return null;
  }
}

/** Returns the photos as `data:` URLs, by student id. Leaves out a photo that cannot be read: the page prints without it. */
export function studentPhotos(
  db: Db,
  studentIds: string[],
  blobs: BlobStore | undefined,
): Map<string, string> {
  if (!blobs) return new Map();
  const students = sql<{ id: string; photo_blob_id: string }>(
    db,
    `SELECT id, photo_blob_id FROM student
     WHERE id IN (SELECT value FROM json_each(?)) AND photo_blob_id IS NOT NULL`,
  ).all(JSON.stringify(studentIds));
  return new Map(
    students.flatMap(({ id, photo_blob_id }) => {
      const photo = photoDataUri(blobs, photo_blob_id);
      return photo ? [[id, photo]] : [];
    }),
  );
}
