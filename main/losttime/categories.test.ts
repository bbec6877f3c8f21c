/*
 * Checks through the channels that the live lesson and the lost-time report work on one list of
 * categories. The handlers take their database from the shared `state`, so each test puts a new
 * one there before its first call, and that call does the seeding.
 */
import { expect, it } from 'vitest';
import { classroom, testDatabase } from '../db/testing';
import { liveChannels } from '../live/channels';
import { state } from '../state';
import { lostTimeChannels } from './channels';

const chips = () => liveChannels['live:interruption-categories']().categories;
const report = (includeRetired?: boolean) =>
  lostTimeChannels['losttime:categories']({ includeRetired }).categories;

it.each([
  ['the live lesson', chips],
  ['the lost-time report', report],
])('%s, asking first, finds both lists as one', (_who, list) => {
  state.db = testDatabase();
  // “Other” is in both default lists. The first list takes 0 to 6, the second starts at 7, and its
  // own “Other” is skipped as a duplicate, which leaves 13 rows instead of 14.
  expect(list().map(({ sort, name }) => `${sort} ${name}`)).toEqual([
    '0 Intercom',
    '1 Visitor at the door',
    '2 Phone call',
    '3 Student pulled out',
    '4 Technology',
    '5 Behaviour',
    '6 Other',
    '7 Assembly',
    '8 Drill',
    '9 Early dismissal or delay',
    '10 Tech failure',
    '11 Unexpected visitor',
    '12 Schedule change',
  ]);
});

it('brings back no name that was changed or retired, and counts what is filed and not voided', () => {
  const db = testDatabase();
  state.db = db;
  const { yearId } = classroom(db);
  // This call also seeds the table, so it must come before the changes below.
  const intercom = chips()[0]?.id;
  // One renamed category comes from each default list, so both ways of seeding are tested for
  // bringing a name back.
  db.exec(`UPDATE interruption_category SET name = name || '!' WHERE name IN ('Drill', 'Phone call');
           UPDATE interruption_category SET active = 0 WHERE name = 'Intercom'`);
  const file = db.prepare(
    `INSERT INTO interruption (id, year_id, category_id, started_at, created_at, updated_at, voided_at, void_reason)
     VALUES (:id, :yearId, :intercom, '', '', '', :voided, :voided)`,
  );
  file.run({ id: 'kept', yearId, intercom, voided: null });
  file.run({ id: 'voided', yearId, intercom, voided: 'yes' });

  expect([chips().length, report().length, report(true).length]).toEqual([12, 12, 13]);
  // The retired category comes last in spite of its sort 0, because active ones are listed first.
  // Of its two entries, the voided one is not counted.
  expect(report(true).at(-1)).toEqual({ id: intercom, name: 'Intercom', sort: 0, active: false, entries: 1 });
});
