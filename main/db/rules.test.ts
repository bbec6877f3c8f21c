import { describe, expect, it } from 'vitest';
import type { Db } from './sql';
import { classroom, testDatabase } from './testing';

/** Inserts a row. Required columns that `row` does not name are filled in. */
function insert(db: Db, table: string, row: Record<string, string | number | null>): void {
  const columns = db.pragma(`table_info("${table}")`) as {
    name: string;
    notnull: number;
    dflt_value: string | null;
  }[];
  const filled = {
    ...Object.fromEntries(
      columns.filter((column) => column.notnull && column.dflt_value === null).map(({ name }) => [name, '-']),
    ),
    ...row,
  };
  const names = Object.keys(filled);
  db.prepare(`INSERT INTO ${table} (${names.join()}) VALUES (${names.map((name) => `@${name}`).join()})`).run(
    filled,
  );
}

function school() {
  const db = testDatabase();
  const ids = classroom(db);
  const [ana, ben] = ids.studentIds;
  return {
    db,
    ...ids,
    ana,
    ben,
    add: (table: string, row: Parameters<typeof insert>[2]) => insert(db, table, row),
  };
}

describe('what the database itself refuses', () => {
  it('a second homeroom on one day', () => {
    const { db, ana } = school();
    const again = (start: string, end: string | null) =>
      db
        .prepare(
          `INSERT INTO homeroom_designation SELECT 'again', student_id, enrollment_id, section_id, year_id, ?, ?, '', ''
           FROM homeroom_designation WHERE student_id = ?`,
        )
        .run(start, end, ana);
    const refusal = 'homeroom designation overlaps an existing range for this student';
    expect(() => again('2026-08-01', '2026-09-01')).toThrow(refusal);
    expect(() => again('2027-01-01', null)).toThrow(refusal);
    again('2026-08-01', '2026-08-31');
    expect(() =>
      db.exec("UPDATE homeroom_designation SET end_date = '2026-09-01' WHERE id = 'again'"),
    ).toThrow(refusal);
    db.exec("UPDATE homeroom_designation SET end_date = '2026-08-30' WHERE id = 'again'");
  });

  it('two answers on one day to whether an adult may collect a child', () => {
    const { db, ana, add } = school();
    add('adult', { id: 'mum', student_id: ana, kind: 'guardian' });
    const range = (id: string, effective_from: string, effective_until: string | null) =>
      add('pickup_authorization', {
        id,
        student_id: ana,
        adult_id: 'mum',
        status: 'authorized',
        effective_from,
        effective_until,
      });
    const refusal = 'pickup authority overlaps an existing range for this adult';
    range('autumn', '2026-09-01', '2026-12-01');
    expect(() => range('clash', '2026-11-30', null)).toThrow(refusal);
    range('winter', '2026-12-01', null);
    expect(() =>
      db.exec("UPDATE pickup_authorization SET effective_until = '2026-12-02' WHERE id = 'autumn'"),
    ).toThrow(refusal);
  });

  it('a chain of merged students', () => {
    const { studentIds, add } = school();
    const [a, b, c, d] = studentIds;
    add('merge_log', { id: 'log', survivor_id: b, merged_id: a });
    const merge = (alias_id: string, canonical_id: string) =>
      add('student_alias', { alias_id, canonical_id, merge_log_id: 'log' });
    merge(a, b);
    merge(d, b);
    expect(() => merge(c, a)).toThrow('the chosen survivor has already been merged into another student');
    expect(() => merge(b, c)).toThrow('that student already has merged records and must remain the survivor');
  });

  it('a changed report card, and a deleted one while its year is in progress', () => {
    const { db, yearId, periodId, subjectId, ana, add } = school();
    add('issuance_record', {
      student_id: ana,
      subject_id: subjectId,
      grading_period_id: periodId,
      year_id: yearId,
    });
    expect(() => db.exec("UPDATE issuance_record SET comment = 'x'")).toThrow(
      'issuance records are immutable',
    );
    expect(() => db.prepare('DELETE FROM student WHERE id = ?').run(ana)).toThrow('they cannot be deleted');
    db.exec("UPDATE school_year SET status = 'archived', closed_at = ''");
    db.exec('DELETE FROM issuance_record');
  });

  it('rewritten behavior notes, whose texts go only with their entry', () => {
    const { db, yearId, ana, ben, add } = school();
    add('behavior_entry', { id: 'e', year_id: yearId, kind: 'incident' });
    add('behavior_text', { entry_id: 'e', field: 'narrative', version: 1 });
    add('behavior_involvement_text', { entry_id: 'e', student_id: ana, version: 1 });
    const refused = [
      ["UPDATE behavior_entry SET recorded_at = 'x'", 'recorded-at is immutable'],
      ['DELETE FROM behavior_entry', 'voided with a reason, never deleted'],
      ['UPDATE behavior_text SET body = body', 'behavior text is append-only — add a new version'],
      ['DELETE FROM behavior_text', 'behavior text is append-only — it cannot be deleted'],
      ['UPDATE behavior_involvement_text SET unresolved = 1', 'involvement notes are append-only — add'],
      ['DELETE FROM behavior_involvement_text', 'involvement notes are append-only — they cannot'],
    ];
    for (const [statement, refusal] of refused) expect(() => db.exec(statement as string)).toThrow(refusal);
    db.prepare('UPDATE behavior_involvement_text SET student_id = ?, version = 4').run(ben);
    db.exec('DELETE FROM school_year');
    expect(db.prepare('SELECT count(*) FROM behavior_text').pluck().get()).toBe(0);
  });

  it('an edited ledger, which still goes whole with its collection', () => {
    const { db, yearId, ana, ben, add } = school();
    add('money_collection', { id: 'trip', year_id: yearId, amount_cents: 500 });
    const entry = (id: string, kind: string, amount_cents: number, effect_cents: number, more = {}) =>
      add('money_entry', {
        id,
        collection_id: 'trip',
        student_id: ana,
        kind,
        amount_cents,
        effect_cents,
        ...more,
      });
    entry('charge', 'charge', 500, 500);
    entry('paid', 'payment', 500, -500, { method: 'cash' });
    entry('back', 'refund', 200, 200, { reason: 'Stayed home', refunds_payment_id: 'paid' });
    entry('fix', 'adjustment', -100, -100, { reason: 'Cheaper', corrects_entry_id: 'charge' });
    const wrong: Parameters<typeof entry>[] = [
      ['w', 'payment', 500, 500, { method: 'cash' }],
      ['w', 'payment', 500, -500],
      ['w', 'payment', 500, -500, { method: 'cash', check_number: '12' }],
      ['w', 'charge', 500, 500, { method: 'cash' }],
      ['w', 'charge', 500, 500, { check_number: '12' }],
      ['w', 'waiver', 500, -500],
      ['w', 'waiver', 500, -500, { reason: ' ' }],
      ['w', 'refund', 500, 500, { reason: 'Ill' }],
      ['w', 'adjustment', 0, 0, { reason: 'Nothing' }],
    ];
    for (const row of wrong)
      expect(() => entry(...row), JSON.stringify(row)).toThrow('CHECK constraint failed');

    expect(() => db.exec("UPDATE money_entry SET check_number = '12' WHERE id = 'paid'")).toThrow(
      'the money ledger is append-only — record a correction instead of editing',
    );
    expect(() => db.exec('DELETE FROM money_entry')).toThrow('money entries are voided with a reason');
    db.prepare("UPDATE money_entry SET student_id = ?, voided_at = '', void_reason = ''").run(ben);
    db.exec('DELETE FROM money_collection');
    expect(db.prepare('SELECT count(*) FROM money_entry').pluck().get()).toBe(0);
  });

  it('a generated document that belongs to two children', () => {
    const { ana, ben, yearId, add } = school();
    add('blob', { id: 'a'.repeat(32), byte_size: 1 });
    const file = (id: string, source: string) =>
      add('attachment', { id, blob_id: 'a'.repeat(32), source, template_id: 'report-card' });
    const link = (attachment_id: string, target: Record<string, string>) =>
      add('attachment_link', { id: `${attachment_id}${Object.values(target)}`, attachment_id, ...target });
    file('order', 'uploaded');
    link('order', { scope: 'student', student_id: ana });
    link('order', { scope: 'student', student_id: ben });
    file('card', 'generated');
    link('card', { scope: 'student', student_id: ana });
    link('card', { scope: 'year', year_id: yearId });
    expect(() => link('card', { scope: 'student', student_id: ben })).toThrow(
      'a generated document belongs to exactly one student',
    );
    expect(() => link('order', { scope: 'year', student_id: ana })).toThrow('CHECK constraint failed');
  });

  it('an exception to a pull-out that says half of what it means', () => {
    const { db, yearId, ana, add } = school();
    const session = { year_id: yearId, start_time: '09:00', end_time: '09:30', recurrence: 'weekly' };
    expect(() => add('service', { ...session, student_id: ana, kind: 'other' })).toThrow(
      'CHECK constraint failed',
    );
    add('service', { ...session, id: 's', student_id: ana, kind: 'speech' });
    const exception = (row: Record<string, string | number>) =>
      add('service_exception', { id: JSON.stringify(row), service_id: 's', ...row });
    const right: Record<string, string | number>[] = [
      { kind: 'cancel', on_date: '2026-09-08' },
      { kind: 'move', on_date: '2026-09-08', new_start: '10:00' },
      { kind: 'pause', from_date: '2026-10-01', until_date: '2026-10-02' },
      { kind: 'alternate', anchor_date: '2026-09-07', parity: 0 },
    ];
    for (const row of right) exception(row);
    const wrong: Record<string, string | number>[] = [
      { kind: 'cancel' },
      { kind: 'move', on_date: '2026-09-15' },
      { kind: 'pause', from_date: '2026-10-01' },
      { kind: 'pause', from_date: '2026-10-01', until_date: '2026-10-01' },
      { kind: 'alternate', anchor_date: '2026-09-07' },
    ];
    db.exec("DELETE FROM service_exception WHERE kind = 'alternate'");
    for (const row of wrong)
      expect(() => exception(row), JSON.stringify(row)).toThrow('CHECK constraint failed');
    exception({ kind: 'alternate', anchor_date: '2026-09-07', parity: 0 });
    expect(() => exception({ kind: 'alternate', anchor_date: '2026-09-14', parity: 0 })).toThrow('UNIQUE');
  });
});
