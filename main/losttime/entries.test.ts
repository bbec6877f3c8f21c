/*
 * Tests lost-time entries from storing to the printed summary, together with the categories they
 * are filed under. Each test starts with a new database, one class and two categories. `add` makes
 * entries with a length alone, while `timed` writes a row with real clock times directly, as the
 * entry functions shown here take only minutes. Most tests then change or void entries and check
 * which lists and totals still contain them.
 */
import { beforeEach, expect, it } from 'vitest';
import { classroom, insertRow, testDatabase } from '../db/testing';
import { closeYear, createSection } from '../db/year';
import { provenDocument } from '../print/testing/proof';
import { writeSetting } from '../settings';
import { createCategory, listCategories, updateCategory } from './categories';
import { addEntry, listEntries, listVoided, readEntry, summary, updateEntry, voidEntry } from './entries';

const DAY = '2026-09-09';

let db: ReturnType<typeof testDatabase>;
let room: ReturnType<typeof classroom>;
let drill: string;
let assembly: string;

beforeEach(() => {
  db = testDatabase();
  room = classroom(db);
  // The spaces are trimmed away, so later tests find “Drill”. It gets sort 0 and “Assembly” 1,
  // because no defaults are seeded here.
  drill = createCategory(db, ' Drill ').id;
  assembly = createCategory(db, 'Assembly').id;
});

type Given = Partial<Parameters<typeof addEntry>[1]>;
/**
 * Without a `sectionId` the entry belongs to the whole school. Whatever a test gives replaces
 * these values.
 */
const add = (given: Given = {}) =>
  addEntry(db, { yearId: room.yearId, categoryId: drill, date: DAY, minutes: 15, ...given });

/** Stores an interruption that was timed from 09:12:40 to 09:30:05. With null, it is still running. */
const timed = (endedAt: string | null = `${DAY}T09:30:05`) =>
  insertRow(db, 'interruption', {
    ...{ year_id: room.yearId, section_id: room.sectionId, category_id: drill },
    ...{ started_at: `${DAY}T09:12:40`, ended_at: endedAt },
  });

const year = () => ({ yearId: room.yearId, from: '2026-09-01', to: '2027-06-30' });

it('keeps a length without a time of day, which a correction moves and mends', () => {
  // An entry without a time of day is stored from midnight. The longest length, 600 minutes,
  // therefore ends at 10:00 on the same day.
  const entry = add({ minutes: 600, note: '  Fire marshal ' });
  expect(entry).toMatchObject({
    ...{ date: DAY, minutes: 600, categoryName: 'Drill', sectionId: null, note: 'Fire marshal' },
    ...{ source: 'entered', startedAt: `${DAY}T00:00:00`, endedAt: `${DAY}T10:00:00` },
  });
  // The new date moves both ends and keeps the 600 minutes. A note of blanks alone becomes null.
  expect(updateEntry(db, entry.id, { date: '2026-09-10', note: ' ' })).toEqual({
    ...{ ...entry, date: '2026-09-10', note: null },
    ...{ startedAt: '2026-09-10T00:00:00', endedAt: '2026-09-10T10:00:00' },
  });
  expect(updateEntry(db, entry.id, { minutes: 5, categoryId: assembly })).toMatchObject({
    ...{ date: '2026-09-10', categoryName: 'Assembly', endedAt: '2026-09-10T00:05:00' },
  });
});

it.each([
  [{ minutes: 20 }, `${DAY}T09:12:40`, `${DAY}T09:32:40`],
  [{ date: '2026-09-10' }, '2026-09-10T09:12:40', '2026-09-10T09:29:40'],
  [{ note: 'Intercom' }, `${DAY}T09:12:40`, `${DAY}T09:29:40`],
])('one that was timed keeps its start: %j', (changes, startedAt, endedAt) => {
  // From 09:12:40 to 09:30:05 is 17 minutes and 25 seconds, which counts as 17. Any change writes
  // the end again as start plus whole minutes, so even a new note moves it to 09:29:40. With 20
  // minutes it is 09:32:40.
  expect(updateEntry(db, timed(), changes)).toMatchObject({ startedAt, endedAt });
});

it('leaves one that runs out of every total until it is given an end', () => {
  const id = timed(null);
  // A change without minutes must not end an interruption that is still running.
  expect(updateEntry(db, id, { categoryId: assembly })).toMatchObject({ minutes: 0, endedAt: null });
  expect(listEntries(db, year())).toEqual([]);
  // Three minutes are counted from the real start at 09:12:40. With an end, the entry appears in
  // the list.
  expect(updateEntry(db, id, { minutes: 3 })).toMatchObject({ endedAt: `${DAY}T09:15:40` });
  expect(listEntries(db, year())).toHaveLength(1);
});

it('counts for a class its own time and that of the whole school, newest first', () => {
  const { yearId, sectionId } = room;
  const other = createSection(db, { yearId, name: 'Room 13', gradeLevel: '4', isHomeroom: true }).id;
  const school = add();
  const own = add({ sectionId });
  const live = timed();
  const theirs = add({ sectionId: other, date: '2026-09-10' });
  const ids = (place: string | null, from = DAY, to = '2026-09-10') =>
    listEntries(db, { yearId, from, to, sectionId: place }).map(({ id }) => id);
  // The entry of the next day comes first, then the timed one at 09:12:40. The other two both
  // start at midnight, and the one added later is listed before the earlier.
  expect(ids(null)).toEqual([theirs.id, live, own.id, school.id]);
  // The class sees the school's entry, which has no section, but not the one of the other class.
  expect(ids(sectionId)).toEqual([live, own.id, school.id]);
  // Both ends of the range are included: the same day as `from` and `to` still finds its three
  // entries.
  expect(ids(null, '2026-09-10')).toEqual([theirs.id]);
  expect(ids(null, DAY, DAY)).toHaveLength(3);

  voidEntry(db, theirs.id, 'Not ours');
  voidEntry(db, own.id, 'Twice');
  // Voiding a second time is allowed and replaces the reason.
  voidEntry(db, own.id, ' It was the day after ');
  expect(ids(sectionId)).toEqual([live, school.id]);
  expect(listVoided(db, { ...year(), sectionId })).toEqual([{ ...own, voidReason: 'It was the day after' }]);
  expect(listVoided(db, year())).toHaveLength(2);
  // All four entries were filed under “Drill”, and two of them are voided.
  expect(listCategories(db)[0]).toMatchObject({ name: 'Drill', entries: 2 });
});

it('refuses with a sentence, and changes nothing', () => {
  const { id } = add();
  const gone = add();
  voidEntry(db, gone.id, 'Twice');
  // Each pair holds an attempt and the sentence it must throw. The attempts are functions, so that
  // they run inside `expect` and not while the list is built.
  const refusals: [() => unknown, string][] = [
    [() => add({ minutes: 0 }), 'A lost-time entry is between 1 and 600 minutes.'],
    [() => add({ minutes: 601 }), 'A lost-time entry is between 1 and 600 minutes.'],
    [() => updateEntry(db, id, { minutes: 2.5 }), 'A lost-time entry is between 1 and 600 minutes.'],
    [() => add({ categoryId: 'nothing' }), 'That category no longer exists.'],
    [() => updateEntry(db, id, { categoryId: 'nothing' }), 'That category no longer exists.'],
    [() => updateEntry(db, 'nothing', {}), 'That entry no longer exists.'],
    [() => updateEntry(db, gone.id, {}), 'That entry has been voided.'],
    [() => voidEntry(db, 'nothing', 'Twice'), 'That entry no longer exists.'],
    [() => voidEntry(db, id, '  '), 'Voiding an entry needs a reason.'],
    [() => createCategory(db, ' '), 'A category needs a name.'],
    [() => createCategory(db, ' Drill '), 'There is already a category called “Drill”.'],
    [() => updateCategory(db, assembly, { name: 'Drill' }), 'There is already a category called “Drill”.'],
    [() => updateCategory(db, 'nothing', {}), 'That category no longer exists.'],
    [
      () => summary(db, { ...year(), from: '0002-09-01', grain: 'week' }),
      'Choose two dates between 1900 and 2199.',
    ],
  ];
  for (const [attempt, sentence] of refusals) expect(attempt).toThrow(sentence);
  // Checked after all the refusals: the entry still has its first values, and no refused attempt
  // has left a new one behind.
  expect(readEntry(db, id)).toMatchObject({ minutes: 15, categoryName: 'Drill' });
  expect(listEntries(db, year())).toHaveLength(1);

  closeYear(db, room.yearId);
  expect(() => add()).toThrow('is closed');
  // A closed year takes no new entries, but a wrong one can still be voided.
  voidEntry(db, id, 'Found out in summer');
  expect(listEntries(db, year())).toEqual([]);
});

it('renames and retires a category without losing what is filed under it', () => {
  const { id } = add();
  // The new name differs only in case, and the category is retired in the same call. Its entry
  // still counts.
  expect(updateCategory(db, drill, { name: 'drill', active: false })).toMatchObject({
    active: false,
    entries: 1,
  });
  // “Drill” is free again, since “drill” is another name. The retired category keeps its sort 0,
  // so the new one comes after 0 and 1.
  expect(createCategory(db, 'Drill')).toMatchObject({ sort: 2, active: true, entries: 0 });
  expect(updateCategory(db, drill, { active: true })).toMatchObject({ name: 'drill', active: true });
  // The entry refers to its category by id, so it shows the new name without being changed itself.
  expect(readEntry(db, id)?.categoryName).toBe('drill');
});

it('goes to a principal as time alone', () => {
  const { yearId, sectionId } = room;
  // The note must not reach the paper. The exact comparison below would fail if the document
  // carried it in an extra field.
  add({ note: 'Dev pulled the alarm' });
  add({ sectionId, categoryId: assembly, minutes: 60 });
  timed();
  const paper = (params = {}) =>
    provenDocument(db, 'lost-time-summary', { yearId, from: '2026-08-31', to: DAY, ...params }).params;

  // The total is 15 + 60 + 17 = 92 minutes. Assembly has 60 of them, 65 percent, and Drill 32, 35
  // percent. The requested grain “day” comes out as “month”, and August has a bucket with 0
  // minutes because the range begins on its last day.
  expect(paper({ sectionId, grain: 'day' })).toEqual({
    ...{ schoolName: '', teacherName: '', yearLabel: '2026–27', scopeLabel: 'Room 12' },
    ...{ from: '2026-08-31', to: DAY, grain: 'month' },
    ...{ totalMinutes: 92, totalLabel: '1 h 32 min', totalEntries: 3 },
    buckets: [
      { key: '2026-08-01', minutes: 0, label: '0 min', entries: 0 },
      { key: '2026-09-01', minutes: 92, label: '1 h 32 min', entries: 3 },
    ],
    categories: [
      { name: 'Assembly', minutes: 60, label: '1 h', entries: 1, percent: 65 },
      { name: 'Drill', minutes: 32, label: '32 min', entries: 2, percent: 35 },
    ],
    notableDays: [{ date: DAY, minutes: 92, label: '1 h 32 min', categories: ['Assembly', 'Drill'] }],
    ...{ timedEntries: 1, enteredEntries: 2 },
  });
  writeSetting(db, 'school.name', 'Hillside');
  // Without a class the paper covers all of them. The weeks start on Monday, so the ten days fall
  // into those of 31 August and 7 September.
  expect(paper({ grain: 'week' })).toMatchObject({
    ...{ schoolName: 'Hillside', scopeLabel: 'All classes', grain: 'week' },
    buckets: [{ key: '2026-08-31' }, { key: '2026-09-07' }],
  });
  expect(() => paper({ from: '' })).toThrow('Choose two dates between 1900 and 2199.');
});
