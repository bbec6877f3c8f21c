import { randomUUID } from 'node:crypto';
import {
  type ExistingStudent,
  IMPORT_FIELDS,
  type ImportCandidate,
  type ImportSourceKind,
} from '#shared/roster/csv-import';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { enrollStudent } from './enrollment';
import { RosterError } from './error';
import { createStudent } from './records';

/**
 * Returns all records that a new list is compared with, also removed and merged ones, with only the fields that tell two
 * children apart. Removed students come first: if two have the same student ID, the comparison uses the last one, who is on
 * the roster.
 */
export function existingStudents(db: Db): ExistingStudent[] {
  return sql<ExistingStudent>(
    db,
    `SELECT known.id, known.first_name, known.last_name, known.preferred_name, known.date_of_birth,
            known.school_id, student.voided_at IS NOT NULL AS removed
     FROM student AS known
       LEFT JOIN student_alias ON alias_id = known.id
       JOIN student ON student.id = coalesce(canonical_id, known.id)
     ORDER BY removed DESC, known.rowid`,
  ).all();
}

export interface RosterImport {
  yearId: string;
  sectionId?: string;
  sourceKind: ImportSourceKind;
  sourceLabel?: string;
  candidates: (Partial<ImportCandidate> & { first_name: string })[];
  totalRows: number;
  joinDate: string;
}

/** Adds all children of the list or, if one of them is refused, nobody. */
export function commitImport(db: Db, list: RosterImport): { batchId: string; created: string[] } {
  const { yearId, sectionId, sourceKind, sourceLabel, candidates, totalRows, joinDate } = list;
  assertYearOpen(db, yearId);
  const blocked = candidates.filter(({ errors }) => (errors?.length ?? 0) > 0).length;
  if (blocked > 0)
    throw new RosterError(
      `${blocked} row(s) still have problems. Fix them (or leave them out) before importing.`,
    );

  const batchId = randomUUID();
  const now = nowIso();
  return inTransaction(db, () => {
    const created = candidates.map((candidate) => {
      const studentId = addCandidate(db, candidate);
      if (sectionId) enrollStudent(db, { studentId, sectionId, yearId, joinDate });
      return studentId;
    });
    sql(
      db,
      `INSERT INTO import_batch (id, year_id, section_id, source_kind, source_label, row_count, created_count, created_at)
       VALUES (:batchId, :yearId, :sectionId, :sourceKind, :sourceLabel, :totalRows, :createdCount, :now)`,
    ).run({
      batchId,
      yearId,
      sectionId: sectionId || null,
      sourceKind,
      sourceLabel: sourceLabel || null,
      totalRows,
      createdCount: created.length,
      now,
    });
    for (const studentId of created)
      sql(db, 'INSERT INTO import_batch_student (batch_id, student_id) VALUES (?, ?)').run(
        batchId,
        studentId,
      );
    return { batchId, created };
  });
}

function addCandidate(db: Db, candidate: RosterImport['candidates'][number]): string {
  const details = Object.fromEntries(IMPORT_FIELDS.map((field) => [field, candidate[field]]));
  try {
    return createStudent(db, details).id;
  } catch (error) {
    // The message does not say which child it is about. In a list of 2000, the teacher needs the line number.
    if (error instanceof RosterError && candidate.line)
      throw new RosterError(`Line ${candidate.line}: ${error.message}`);
    throw error;
  }
}
