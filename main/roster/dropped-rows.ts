import { type Db, sql } from '../db/sql';

/** The rows that a merge has deleted, by table, with all their columns. */
export type DroppedRows = Record<string, unknown[]>;

const THESE = 'rowid IN (SELECT value FROM json_each(?))';

/** Deletes rows and adds them to `dropped`, together with the rows in other tables that the database deletes with them. */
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
