import { expect, it } from 'vitest';
import { classroom, insertRow, testDatabase } from '../db/testing';
import { createSection } from '../db/year';
import { resolveRange } from './resolve';
import { schoolDayChecker } from './school-days';
import { rotation, usualDay } from './testing';

it('has school on the weekdays of the year, unless the calendar says otherwise', () => {
  const db = testDatabase();
  const { yearId } = classroom(db);
  const marks = { '2026-09-02': 'holiday', '2026-09-03': 'half-day', '2026-09-05': 'school' };
  for (const [day_date, kind] of Object.entries(marks))
    insertRow(db, 'calendar_day', { year_id: yearId, day_date, kind });
  const dates = ['2026-08-31', '2026-09-01', ...Object.keys(marks), '2026-09-06', '2027-06-30', '2027-07-01'];
  expect(dates.filter(schoolDayChecker(db, yearId))).toEqual([
    '2026-09-01',
    '2026-09-03',
    '2026-09-05',
    '2027-06-30',
  ]);
  expect(resolveRange(db, yearId, '2026-09-01', '2026-09-02').map(({ standing }) => standing)).toEqual([
    'no-timetable-yet',
    'closed',
  ]);
});

it('runs a one-off day before the cycle day’s own, and that before the default', () => {
  const db = testDatabase();
  const { yearId: year_id, sectionId } = classroom(db);
  const otherClass = createSection(db, { yearId: year_id, name: 'Room 14', gradeLevel: '4' }).id;
  usualDay(db, year_id);
  rotation(db, year_id);
  const hour = { start_time: '08:00', end_time: '09:00' };
  for (const id of ['Lab', 'Assembly', 'Trip']) {
    insertRow(db, 'day_template', { id, year_id, name: id });
    insertRow(db, 'schedule_block', { template_id: id, label: id, ...hour });
  }
  db.exec(`INSERT INTO cycle_day_template VALUES ('B', 'Lab', '', ''), ('C', 'Lab', '', '')`);
  const music = { cycle_day_id: 'C', name: 'Music', start_time: '07:30', end_time: '08:00' };
  insertRow(db, 'special_assignment', { ...music, section_id: sectionId });
  const oneOff = { year_id, day_date: '2026-09-03' };
  insertRow(db, 'schedule_exception', { ...oneOff, template_id: 'Trip', section_id: sectionId });
  insertRow(db, 'schedule_exception', { ...oneOff, template_id: 'Assembly' });

  const daysOf = (section: string) =>
    resolveRange(db, year_id, '2026-09-01', '2026-09-03', section).map(
      ({ cycleDayLabel, items }) => `${cycleDayLabel}: ${items.map(({ label }) => label)}`,
    );
  expect(daysOf(sectionId)).toEqual(['A: Reading,Math', 'B: Lab', 'C: Music,Trip']);
  expect(daysOf(otherClass)).toEqual(['A: Reading,Math', 'B: Lab', 'C: Assembly']);
});
