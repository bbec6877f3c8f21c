import { classify, isPreviewable } from '#shared/files/active-content';
import type {
  Attachment,
  AttachmentLink,
  FiledUnder,
  RemovedAttachment,
  TagCount,
} from '#shared/files/replies';
import { UNREADABLE } from '#shared/files/sentences';
import type { Payload } from '#shared/ipc/contract';
import { plainLetters } from '#shared/text/letters';
import type { BlobStore } from '../blobs/store';
import { type Db, sql } from '../db/sql';
import { activeYear } from '../db/year';
import { aliasSetFor, displayNamesInYear, namesInYear } from '../roster';
import { normalisedTags } from './tags';

/*
 * Reads the lists of filed documents. The database knows where a file is filed, but not its name, type and size: these are
 * read from the first bytes of its container, the encrypted file on the disk. A list still shows a file whose container is
 * missing or damaged.
 */

const COLUMNS = `attachment.id, blob_id AS blobId, source, template_id AS templateId, note,
  attachment.created_at AS createdAt`;
const NEWEST_FIRST = 'ORDER BY attachment.created_at DESC, attachment.rowid DESC';

type FiledRow = Pick<Attachment, 'id' | 'blobId' | 'source' | 'templateId' | 'note' | 'createdAt'>;

/** Returns undefined for a removed file. */
export function readAttachment(db: Db, blobs: BlobStore, attachmentId: string): Attachment | undefined {
  const rows = sql<FiledRow>(db, `SELECT ${COLUMNS} FROM attachment WHERE id = ? AND voided_at IS NULL`).all(
    attachmentId,
  );
  return withDetails(db, blobs, rows)[0];
}

export function listForStudent(db: Db, blobs: BlobStore, studentId: string): Attachment[] {
  return search(db, blobs, { studentId, limit: EVERY_FILE });
}

const EVERY_FILE = -1;
const MOST_FOUND = 500;

/**
 * A search for a class or a year finds what is filed under the class or year itself, not what is filed under its children.
 */
const ASKED_FOR = `voided_at IS NULL
  AND (:source IS NULL OR source = :source)
  AND (:tag IS NULL OR id IN (SELECT attachment_id FROM attachment_tag WHERE tag = :tag))
  AND (:students IS NULL OR id IN (SELECT attachment_id FROM attachment_link
                                   WHERE student_id IN (SELECT value FROM json_each(:students))))
  AND (:sectionId IS NULL OR id IN (SELECT attachment_id FROM attachment_link WHERE section_id = :sectionId))
  AND (:yearId IS NULL OR id IN (SELECT attachment_id FROM attachment_link WHERE year_id = :yearId))
  AND (:orphansOnly = 0 OR id NOT IN (SELECT attachment_id FROM attachment_link))`;

type Query = Payload<'files:search'>;

const valuesOf = (
  db: Db,
  { studentId, sectionId, yearId, tag, source, orphansOnly }: Query,
  limit: number,
) => ({
  source: source ?? null,
  tag: tag === undefined ? null : (normalisedTags([tag])[0] ?? ''),
  students: studentId === undefined ? null : JSON.stringify(aliasSetFor(db, studentId)),
  sectionId: sectionId ?? null,
  yearId: yearId ?? null,
  orphansOnly: Number(orphansOnly ?? false),
  limit,
});

export function search(db: Db, blobs: BlobStore, query: Query): Attachment[] {
  const rows = sql<FiledRow>(
    db,
    `SELECT ${COLUMNS} FROM attachment WHERE ${ASKED_FOR} ${NEWEST_FIRST} LIMIT :limit`,
  ).all(valuesOf(db, query, query.limit ?? MOST_FOUND));
  const found = withDetails(db, blobs, rows);
  const text = plainLetters(query.text?.trim() ?? '');
  if (!text) return found;
  return found.filter(({ name, tags }) =>
    [name, ...tags].some((words) => plainLetters(words).includes(text)),
  );
}

/** Counts the files that match the query, without regard to its `text` and `limit`. Does not count beyond `MOST_FOUND`. */
export const countFound = (db: Db, query: Query): number =>
  sql<{ count: number }>(
    db,
    `SELECT count(*) AS count FROM (SELECT 1 FROM attachment WHERE ${ASKED_FOR} LIMIT :limit)`,
  ).get(valuesOf(db, query, MOST_FOUND))?.count ?? 0;

/** Includes destroyed files. Sorted by the time of removal, newest first. */
export function listRemoved(db: Db, blobs: BlobStore): RemovedAttachment[] {
  const rows = sql<{
    id: string;
    blob_id: string;
    source: Attachment['source'];
    created_at: string;
    voided_at: string;
    void_reason: string | null;
    destroyed_at: string | null;
    destroy_reason: string | null;
    destroyed_name: string | null;
  }>(
    db,
    `SELECT * FROM attachment WHERE voided_at IS NOT NULL
     ORDER BY voided_at DESC, created_at DESC, rowid DESC`,
  ).all();
  const linksOf = linksByAttachment(db, rows);
  return rows.map((row) => ({
    id: row.id,
    name: row.destroyed_at ? (row.destroyed_name ?? UNREADABLE) : describe(blobs, row.blob_id).name,
    source: row.source,
    createdAt: row.created_at,
    removedAt: row.voided_at,
    removeReason: row.void_reason ?? '',
    destroyed: row.destroyed_at ? { at: row.destroyed_at, reason: row.destroy_reason ?? '' } : null,
    bytesPresent: blobs.isPresent(row.blob_id),
    filedUnder: linksOf(row.id).map(filedUnder),
  }));
}

/** Returns the tags in use, the most frequent first. */
export function allTags(db: Db): TagCount[] {
  return sql<TagCount>(
    db,
    `SELECT tag, count(*) AS count FROM attachment_tag JOIN attachment ON attachment.id = attachment_id
     WHERE voided_at IS NULL GROUP BY tag ORDER BY count DESC, tag`,
  ).all();
}

type Description = Pick<Attachment, 'name' | 'mime' | 'byteSize' | 'bytesPresent'>;

/**
 * Caches what was read from the containers, which never change. While the teacher types, a search needs all names again at
 * every letter.
 */
const described = new WeakMap<BlobStore, Map<string, Description>>();

/** Reads the name, type and size from a container. If it is missing or damaged, returns placeholders for the list. */
export function describe(blobs: BlobStore, blobId: string): Description {
  const unreadable = { name: UNREADABLE, mime: 'application/octet-stream', byteSize: 0 };
  if (!blobs.isPresent(blobId)) return { ...unreadable, bytesPresent: false };
  const known = described.get(blobs) ?? new Map<string, Description>();
  described.set(blobs, known);
  const earlier = known.get(blobId);
  if (earlier) return earlier;
  try {
    const { name, mime, size } = blobs.readMetadata(blobId);
    const description = { name, mime, byteSize: size, bytesPresent: true };
    known.set(blobId, description);
    return description;
  } catch {
    return { ...unreadable, bytesPresent: true };
  }
}

/** Reads places and tags for the whole list at once, and decrypts one small block for each file. */
function withDetails(db: Db, blobs: BlobStore, rows: FiledRow[]): Attachment[] {
  const linksOf = linksByAttachment(db, rows);
  const tagsOf = rowsByAttachment(
    rows,
    sql<{ attachment_id: string; tag: string }>(
      db,
      `SELECT attachment_id, tag FROM attachment_tag
       WHERE attachment_id IN (SELECT value FROM json_each(?)) ORDER BY tag`,
    ).all(idsOf(rows)),
  );
  return rows.map((row) => {
    const description = describe(blobs, row.blobId);
    const links = linksOf(row.id);
    const children = links.filter(({ student_id }) => student_id !== null);
    // `Object.assign` changes the row itself. For hundreds of rows, this takes a tenth of the time of several spreads.
    return Object.assign(row, description, {
      contentClass: classify(description.name),
      previewable: isPreviewable(description.name),
      tags: tagsOf(row.id).map(({ tag }) => tag),
      links: links.map(
        ({ scope, student_id, section_id, year_id }): AttachmentLink => ({
          scope,
          studentId: student_id,
          sectionId: section_id,
          yearId: year_id,
        }),
      ),
      sharedWith:
        children.length > 1
          ? children.map(({ student_id, goesBy }) => ({ studentId: student_id ?? '', name: goesBy }))
          : [],
      filedUnder: links.map(filedUnder),
    });
  });
}

interface LinkRow {
  attachment_id: string;
  scope: FiledUnder['scope'];
  student_id: string | null;
  section_id: string | null;
  year_id: string | null;
  /** The name of the class or year, or the full name of the child. */
  name: string;
  /** The name by which the child is called. Empty for a class or year. */
  goesBy: string;
}

/**
 * Returns a function that returns the places under which a file is filed, with their names, in the order in which it was
 * filed there.
 */
export function linksByAttachment(db: Db, rows: { id: string }[]): (attachmentId: string) => LinkRow[] {
  const links = sql<LinkRow>(
    db,
    `SELECT attachment_id, scope, student_id, section_id, attachment_link.year_id,
            coalesce(section.name, school_year.label, '') AS name, '' AS goesBy
     FROM attachment_link
       LEFT JOIN section ON section.id = section_id
       LEFT JOIN school_year ON school_year.id = attachment_link.year_id
     WHERE attachment_id IN (SELECT value FROM json_each(?)) ORDER BY attachment_link.rowid`,
  ).all(idsOf(rows));
  const yearId = activeYear(db)?.id ?? '';
  const children = links.flatMap(({ student_id }) => student_id ?? []);
  const fullName = displayNamesInYear(db, yearId, children);
  const goesBy = namesInYear(db, yearId, children);
  for (const link of links) {
    if (!link.student_id) continue;
    link.name = fullName(link.student_id);
    link.goesBy = goesBy(link.student_id);
  }
  return rowsByAttachment(rows, links);
}

export const filedUnder = (link: LinkRow): FiledUnder => ({
  scope: link.scope,
  id: link.student_id ?? link.section_id ?? link.year_id ?? '',
  name: link.name,
});

const idsOf = (attachments: { id: string }[]) => JSON.stringify(attachments.map(({ id }) => id));

function rowsByAttachment<Row extends { attachment_id: string }>(
  attachments: { id: string }[],
  rows: Row[],
): (attachmentId: string) => Row[] {
  const lists = new Map(attachments.map(({ id }): [string, Row[]] => [id, []]));
  for (const row of rows) lists.get(row.attachment_id)?.push(row);
  return (attachmentId) => lists.get(attachmentId) ?? [];
}
