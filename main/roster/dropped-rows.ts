import { type Db, sql } from '../db/sql';

/** Whole rows by table, as they were before a merge dropped them. */
export type DroppedRows = Record<string, unknown[]>;

const THESE = 'rowid IN (SELECT value FROM json_each(?))';

/** Deletes rows and writes them down, with those that the database deletes along with them. */
export function dropRows(db: Db, table: string, rowIds: readonly number[], dropped: DroppedRows): number {
  writeDown(db, table, rowIds, dropped);
  return sql(db, `DELETE FROM "${table}" WHERE ${THESE}`).run(JSON.stringify(rowIds)).changes;
}

function writeDown(db: Db, table: string, rowIds: readonly number[], dropped: DroppedRows): void {
  if (rowIds.length === 0) return;
  const ids = JSON.stringify(rowIds);
  const rows = sql(db, `SELECT * FROM "${table}" WHERE ${THESE}`).all(ids);
  dropped[table] = [...(dropped[table] ?? []), ...rows];

  const children = sql<{ name: string; from: string; to: string }>(
    db,
    `SELECT child.name, key."from", key."to"
     FROM sqlite_master AS child JOIN pragma_foreign_key_list(child.name) AS key
     WHERE child.type = 'table' AND key."table" = ? AND key.on_delete = 'CASCADE'`,
  ).all(table);
  for (const { name, from, to } of children) {
    const hanging = sql<{ id: number }>(
      db,
      `SELECT rowid AS id FROM "${name}" WHERE "${from}" IN (SELECT "${to}" FROM "${table}" WHERE ${THESE})`,
    ).all(ids);
    writeDown(
      db,
      name,
      hanging.map(({ id }) => id),
      dropped,
    );
  }
}
