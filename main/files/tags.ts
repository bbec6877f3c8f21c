import { randomUUID } from 'node:crypto';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';

/** Trims the tags, turns them into lower case, and drops empty and repeated ones. */
export function normalisedTags(tags: readonly string[]): string[] {
  return [...new Set(tags.map((tag) => tag.trim().toLowerCase()))].filter((tag) => tag !== '');
}

export function addTags(db: Db, attachmentId: string, tags: readonly string[], now = nowIso()): void {
  const add = sql(db, 'INSERT INTO attachment_tag (id, attachment_id, tag, created_at) VALUES (?, ?, ?, ?)');
  for (const tag of normalisedTags(tags)) add.run(randomUUID(), attachmentId, tag, now);
}

/** Replaces all tags of a file. */
export function setTags(db: Db, attachmentId: string, tags: readonly string[]): void {
  inTransaction(db, () => {
    sql(db, 'DELETE FROM attachment_tag WHERE attachment_id = ?').run(attachmentId);
    addTags(db, attachmentId, tags);
  });
}
