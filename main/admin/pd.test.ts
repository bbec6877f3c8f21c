import { beforeEach, expect, it } from 'vitest';
import { formatHours, parseHours, progressIn } from '#shared/admin/pd';
import { classroom, testDatabase } from '../db/testing';
import { addEntry, createWindow, listEntries, listWindows, removeWindow, summary, voidEntry } from './pd';
import { createCategory, listCategories, seedCategoriesOnce } from './pd-categories';

let db: ReturnType<typeof testDatabase>;
beforeEach(() => {
  db = testDatabase();
});

const log = (date: string, hoursHundredths: number, category = 'Workshop') =>
  addEntry(db, { date, hoursHundredths, category });

it('reads hours exactly or not at all', () => {
  const readable = { '1.5': 150, '1.05': 105, ' 2 ': 200, '0001.5': 150, '9999.99': 999_999, '0.00': 0 };
  for (const [typed, hundredths] of Object.entries(readable)) expect(parseHours(typed)).toBe(hundredths);
  for (const typed of ['', '1.', '.5', '1,5', '-1', '1.555', '10000', '1e3'])
    expect(parseHours(typed)).toBeNull();
  expect([150, 105, 100, 0, 1230].map((hours) => formatHours(hours))).toEqual([
    ...['1.5', '1.05', '1', '0', '12.3'],
  ]);
});

it('adds up by year, window and category, each with its own dates', () => {
  const { yearId } = classroom(db);
  for (const date of ['2026-08-31', '2026-09-01', '2027-06-30']) log(date, 1000, 'Course');
  log('2027-07-01', 3000, ' Conference ');
  const gone = log('2026-10-01', 500, 'Mistake');
  voidEntry(db, gone.id, 'logged in error');
  voidEntry(db, gone.id, 'pressed again');
  expect(db.prepare('SELECT DISTINCT void_reason FROM pd_entry').pluck().all()).toEqual([
    ...[null, 'logged in error'],
  ]);

  const [from, to] = ['2026-09-01', '2027-07-01'];
  createWindow(db, { label: 'Later', from, to: '2029-06-30', targetHundredths: 9000 });
  createWindow(db, { label: 'First', from, to, targetHundredths: 4000 });
  const byYear = [{ yearId, hoursHundredths: 2000 }];
  const windows = [
    { label: 'First', doneHundredths: 5000, remainingHundredths: 0, percent: 100, met: true },
    { label: 'Later', doneHundredths: 5000, remainingHundredths: 4000, percent: 56, met: false },
  ];
  expect(summary(db)).toMatchObject({
    ...{ byYear, windows, totalHundredths: 6000 },
    categories: [
      { category: 'Conference', hoursHundredths: 3000, entries: 1 },
      { category: 'Course', hoursHundredths: 3000, entries: 3 },
    ],
  });
  const range = { from: '2027-07-01', to: '2027-07-01' };
  expect(summary(db, range)).toMatchObject({ byYear, windows, totalHundredths: 3000 });
  expect(listEntries(db, range)).toHaveLength(1);

  removeWindow(db, listWindows(db)[0]?.id ?? '');
  db.exec(`UPDATE school_year SET voided_at = '2027-07-02T08:00:00', void_reason = 'Entered twice'`);
  expect(summary(db)).toMatchObject({ byYear: [], windows: [windows[1]], totalHundredths: 6000 });
});

it('rounds what is done of a window, and never beyond the whole', () => {
  const done = (hoursHundredths: number, targetHundredths: number) => {
    const range = { from: '2026-09-01', to: '2026-09-01' };
    const entry = { date: range.from, category: 'Course', hoursHundredths };
    return progressIn([entry], { label: '90 hours', ...range, targetHundredths });
  };
  expect(done(8999, 9000)).toMatchObject({ percent: 100, remainingHundredths: 1, met: false });
  expect(done(9500, 9000)).toMatchObject({ percent: 100, remainingHundredths: 0, met: true });
});

it('offers five categories once, and each name a single time', () => {
  createCategory(db, ' Course ');
  seedCategoriesOnce(db);
  const names = () => listCategories(db).map(({ name }) => name);
  expect(names().toSorted()).toEqual(['Conference', 'Course', 'In-service', 'Self-directed', 'Workshop']);
  expect(() => createCategory(db, 'Workshop')).toThrow('There is already a category called “Workshop”.');
  expect(createCategory(db, 'workshop').sort).toBe(5);
  db.exec(`DELETE FROM pd_category WHERE name = 'Workshop'`);
  seedCategoriesOnce(db);
  expect(names()).not.toContain('Workshop');
});

it.each<[string, () => unknown]>([
  ['Hours must be a positive number, to two decimal places.', () => log('2026-10-01', 0)],
  ['An entry needs a category.', () => log('2026-10-01', 100, ' ')],
  ['Removing an entry needs a reason.', () => voidEntry(db, log('2026-10-01', 100).id, ' ')],
  ['That entry no longer exists.', () => voidEntry(db, 'nobody', 'x')],
  ['A category needs a name.', () => createCategory(db, ' ')],
  [
    'A window cannot end before it starts.',
    () => createWindow(db, { label: 'x', from: '2026-10-02', to: '2026-10-01', targetHundredths: 100 }),
  ],
])('refuses: %s', (sentence, attempt) => {
  expect(attempt).toThrow(sentence);
});
