import { randomUUID } from 'node:crypto';
import type { Procedure } from '#shared/subfolder/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { SubFolderError } from './error';

/** Stores the procedures of a class: the teacher's own texts about how the room runs. */

const COLUMNS = 'id, section_id AS sectionId, kind, title, body, sort';

export function listProcedures(db: Db, sectionId: string): Procedure[] {
  return sql<Procedure>(
    db,
    `SELECT ${COLUMNS} FROM sub_procedure WHERE section_id = ? ORDER BY sort, title, rowid`,
  ).all(sectionId);
}

type ProcedureInput = Pick<Procedure, 'kind' | 'title' | 'body'> & { sort?: number | undefined };

/**
 * With an `id`, changes that procedure, or returns undefined if it does not exist. Without an `id`, adds a procedure, by
 * default at the end of the list.
 */
export function saveProcedure(
  db: Db,
  { id, sectionId, yearId, ...input }: ProcedureInput & { id?: string; sectionId: string; yearId: string },
): Procedure | undefined {
  const title = input.title.trim();
  if (!title) throw new SubFolderError('A procedure needs a title.');
  const { kind, body, sort } = input;
  const written = { kind, title, body, now: nowIso() };
  if (id !== undefined)
    return sql<Procedure>(
      db,
      `UPDATE sub_procedure SET kind = :kind, title = :title, body = :body, sort = :sort, updated_at = :now
       WHERE id = :id RETURNING ${COLUMNS}`,
    ).get({ ...written, id, sort: sort ?? 0 });
  return sql<Procedure>(
    db,
    `INSERT INTO sub_procedure (id, section_id, year_id, kind, title, body, sort, created_at, updated_at)
     VALUES (:id, :sectionId, :yearId, :kind, :title, :body,
             coalesce(:sort, (SELECT max(sort) + 1 FROM sub_procedure WHERE section_id = :sectionId), 0), :now, :now)
     RETURNING ${COLUMNS}`,
  ).get({ ...written, id: randomUUID(), sectionId, yearId, sort: sort ?? null });
}

/** Deletes the row instead of voiding it: a procedure is set-up, not a record of what happened. */
export function removeProcedure(db: Db, id: string): void {
  sql(db, 'DELETE FROM sub_procedure WHERE id = ?').run(id);
}
