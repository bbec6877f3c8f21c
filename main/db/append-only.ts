import type { Db } from './sql';

interface AppendOnlyTable {
  table: string;
  /** The trigger that refuses an update. */
  trigger: string;
  /** The columns that a merge of two student records may still change. */
  mergeWritableColumns: string[];
  rationale: string;
}

/** The rows of these tables are evidence and are never edited. A change adds a new version or a correcting entry. */
export const APPEND_ONLY_TABLES: AppendOnlyTable[] = [
  {
    table: 'behavior_text',
    trigger: 'trg_behavior_text_no_update',
    mergeWritableColumns: [],
    rationale: 'It has no student column, so no merge touches it.',
  },
  {
    table: 'behavior_involvement_text',
    trigger: 'trg_involvement_text_no_update',
    mergeWritableColumns: ['student_id', 'version'],
    rationale:
      'A merge moves the notes to the survivor and numbers them on. What was written, and when, stays.',
  },
  {
    table: 'money_entry',
    trigger: 'trg_money_entry_no_update',
    mergeWritableColumns: ['student_id', 'voided_at', 'void_reason'],
    rationale: 'A merge moves the entry, and voiding is the only removal the ledger has.',
  },
];

export class AppendOnlyFreezeBroken extends Error {
  override name = 'AppendOnlyFreezeBroken';

  constructor(readonly problems: string[]) {
    super(
      `The append-only freeze does not match the database schema:\n${problems.map((problem) => `  - ${problem}\n`).join('')}\n` +
        "Every column of an append-only table must be either declared merge-writable in src/main/db/append-only or named in the table's BEFORE UPDATE trigger. " +
        'A column that is neither can be rewritten in place, which is the one thing these tables exist to prevent.',
    );
  }
}

/**
 * Throws if a column of an append-only table can be overwritten. A trigger names the columns that it protects, so it would
 * not protect a column that is added later. This compares each trigger with the table as it is now.
 */
export function assertAppendOnlyFrozen(db: Db, tables: AppendOnlyTable[] = APPEND_ONLY_TABLES): void {
  const problems = tables.flatMap((declared) => freezeProblems(db, declared));
  if (problems.length > 0) throw new AppendOnlyFreezeBroken(problems);
}

function freezeProblems(
  db: Db,
  { table, trigger, mergeWritableColumns: writable }: AppendOnlyTable,
): string[] {
  const found = db
    .prepare("SELECT name, tbl_name, sql FROM sqlite_master WHERE type='trigger' AND name = ?")
    .get(trigger) as { tbl_name: string; sql: string | null } | undefined;
  if (!found) return [`table "${table}" declares trigger "${trigger}", but the database has no such trigger`];
  if (found.tbl_name !== table) {
    return [`trigger "${trigger}" is declared for "${table}" but sits on "${found.tbl_name}"`];
  }
  if (!found.sql) return [`trigger "${trigger}" has no recorded SQL to check`];

  const columns = (db.pragma(`table_info("${table}")`) as { name: string }[]).map(({ name }) => name);
  const problems = writable
    .filter((column) => !columns.includes(column))
    .map((column) => `"${table}" declares merge-writable column "${column}", which the table does not have`);

  const condition = /\bWHEN\b([\s\S]*?)\bBEGIN\b/i.exec(found.sql)?.[1];
  if (condition === undefined) {
    if (writable.length > 0) {
      problems.push(
        `"${table}" declares merge-writable columns (${writable.join(', ')}) but trigger "${trigger}" fires unconditionally, so merge cannot write them`,
      );
    }
    return problems;
  }
  if (writable.length === 0) {
    problems.push(
      `"${table}" declares nothing merge-writable, so trigger "${trigger}" must have NO WHEN clause — an enumeration cannot cover columns added later`,
    );
    return problems;
  }
  for (const column of columns) {
    const guarded = compares(condition, column);
    if (writable.includes(column) && guarded) {
      problems.push(
        `"${table}"."${column}" is declared merge-writable but trigger "${trigger}" raises when it changes — merge cannot do its job`,
      );
    }
    if (!writable.includes(column) && !guarded) {
      problems.push(
        `"${table}"."${column}" is neither declared merge-writable nor guarded by trigger "${trigger}" — it can be rewritten in place`,
      );
    }
  }
  return problems;
}

function compares(condition: string, column: string): boolean {
  return ['NEW', 'OLD'].every((row) => new RegExp(`\\b${row}\\."?${column}\\b`, 'i').test(condition));
}
