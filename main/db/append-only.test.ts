import { expect, it } from 'vitest';
import { APPEND_ONLY_TABLES, AppendOnlyFreezeBroken, assertAppendOnlyFrozen } from './append-only';
import { testDatabase } from './testing';

const [text, notes, ledger] = APPEND_ONLY_TABLES as [
  (typeof APPEND_ONLY_TABLES)[0],
  (typeof APPEND_ONLY_TABLES)[0],
  (typeof APPEND_ONLY_TABLES)[0],
];

it.each([
  {
    what: 'a column added without its guard',
    change:
      'ALTER TABLE money_entry ADD COLUMN receipt TEXT; ALTER TABLE behavior_text ADD COLUMN mood TEXT;',
    problems: [
      '"money_entry"."receipt" is neither declared merge-writable nor guarded by trigger "trg_money_entry_no_update" — it can be rewritten in place',
    ],
  },
  {
    what: 'missing triggers, all reported together',
    change: 'DROP TRIGGER trg_behavior_text_no_update; DROP TRIGGER trg_money_entry_no_update;',
    problems: [
      'table "behavior_text" declares trigger "trg_behavior_text_no_update", but the database has no such trigger',
      'table "money_entry" declares trigger "trg_money_entry_no_update", but the database has no such trigger',
    ],
  },
  {
    what: 'a guard that names a column the merge must write',
    declared: [{ ...notes, mergeWritableColumns: ['student_id', 'version', 'body', 'mood'] }],
    problems: [
      '"behavior_involvement_text" declares merge-writable column "mood", which the table does not have',
      '"behavior_involvement_text"."body" is declared merge-writable but trigger "trg_involvement_text_no_update" raises when it changes — merge cannot do its job',
    ],
  },
  {
    what: 'an unconditional guard on a table the merge must write',
    declared: [{ ...text, mergeWritableColumns: ['entry_id'] }],
    problems: [
      '"behavior_text" declares merge-writable columns (entry_id) but trigger "trg_behavior_text_no_update" fires unconditionally, so merge cannot write them',
    ],
  },
  {
    what: 'a conditional guard on a table nobody may write',
    declared: [{ ...ledger, mergeWritableColumns: [] }],
    problems: [
      '"money_entry" declares nothing merge-writable, so trigger "trg_money_entry_no_update" must have NO WHEN clause — an enumeration cannot cover columns added later',
    ],
  },
  {
    what: 'a guard that sits on another table',
    declared: [{ ...ledger, table: 'money_deposit' }],
    problems: [
      'trigger "trg_money_entry_no_update" is declared for "money_deposit" but sits on "money_entry"',
    ],
  },
])('finds $what', ({ change, declared, problems }) => {
  const db = testDatabase();
  if (change) db.exec(change);
  let broken: unknown;
  try {
    assertAppendOnlyFrozen(db, declared);
  } catch (error) {
    broken = error;
  }
  expect(broken).toBeInstanceOf(AppendOnlyFreezeBroken);
  expect((broken as AppendOnlyFreezeBroken).problems).toEqual(problems);
});
