import type { Db } from '../../main/db/sql';
import { userTables } from '../../main/roster/relationships';
import { openSample } from '../open';

/** Rows that no screen writes yet, such as issued grades, a closed year and a copied assignment. */
const NOT_YET_ON_SCREEN = `
  INSERT INTO issuance_record
    SELECT hex(randomblob(16)), student_id, subject_id, grading_period_id, year_id, '8750', 'B+', NULL, NULL,
           score.updated_at, NULL, score.updated_at
    FROM score JOIN assignment ON assignment.id = assignment_id GROUP BY student_id, subject_id;
  INSERT INTO year_snapshot
    SELECT hex(randomblob(16)), year_id, student_id, '{"was":"here"}', 1, created_at
    FROM enrollment GROUP BY student_id;
  INSERT INTO assignment_copy SELECT 'copy', min(id), max(id), min(created_at) FROM assignment;
  INSERT INTO emergency_document_print
    SELECT 'print', 'emergency-sheet', 'student', student_id, year_id, join_date, created_at, NULL, created_at
    FROM enrollment LIMIT 1`;

/** Opens the sample with at least one row in every table. */
export function openWholeYear(): ReturnType<typeof openSample> {
  const sample = openSample();
  fillEveryTable(sample.db);
  return sample;
}

/** Fills the tables that the sample leaves empty. Throws if one is empty even then. */
export function fillEveryTable(db: Db): void {
  db.exec(NOT_YET_ON_SCREEN);
  const empty = [...everyRow(db)].filter(([, rows]) => rows.size === 0).map(([table]) => table);
  if (empty.length > 0) throw new Error(`The sample year has nothing in ${empty.join(', ')}.`);
}

export type Row = Record<string, unknown>;

/** Returns all rows, by table name and `rowid`. */
export function everyRow(db: Db): Map<string, Map<number, Row>> {
  return new Map(
    userTables(db).map((table) => {
      const rows = db.prepare(`SELECT rowid AS "row id", * FROM "${table}" ORDER BY rowid`).all() as Row[];
      return [table, new Map(rows.map(({ 'row id': id, ...row }) => [Number(id), row]))];
    }),
  );
}
