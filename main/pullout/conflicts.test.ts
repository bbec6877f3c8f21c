import { expect, it } from 'vitest';
import { insertRow } from '../db/testing';
import { usualDay } from '../schedule/testing';
import { eventConflicts, missedFor, outNowFor, weekOverlay } from './conflicts';
import { TUESDAY, testPullouts, WEEK } from './testing';

/**
 * On Tuesday, Ana has two sessions that overlap. On Monday and Tuesday, a group session begins in Reading and ends in Math.
 */
function busyWeek() {
  const { db, yearId, studentIds, service, group } = testPullouts();
  const [ana, benny, chloe, dev] = studentIds;
  usualDay(db, yearId);
  insertRow(db, 'calendar_day', { year_id: yearId, day_date: '2026-10-07', kind: 'holiday' });
  service(ana, { kind: 'ot', label: 'OT', start: '09:15', end: '09:45' });
  service(ana, { label: 'Speech', start: '09:00', end: '09:30' });
  group('Owls', [chloe, benny], { start: '09:50', end: '10:20', weekdays: [1, 2, 3] });
  service(dev, { start: '11:00', end: '11:30' });
  return { db, yearId, ana, benny };
}

it('ranks the lessons by how many children they lose, each child once', () => {
  const { db, yearId } = busyWeek();
  const { days, worst } = weekOverlay(db, yearId, ...WEEK);
  expect(days.map(({ date }) => date.slice(-2))).toEqual(['05', '06', '08', '09']);
  expect(
    worst.map(({ date, blockLabel, studentsOut, breakdown }) => [
      ...[date.slice(-2), blockLabel, studentsOut],
      breakdown.map(({ name, count }) => `${name} ${count}`).join(),
    ]),
  ).toEqual([
    ['06', 'Reading', 3, 'Owls 2,OT 1,Speech 1'],
    ['05', 'Reading', 2, 'Owls 2'],
    ['05', 'Math', 2, 'Owls 2'],
    ['06', 'Math', 2, 'Owls 2'],
  ]);
});

it('counts the minutes that a child misses of each lesson, none of them twice', () => {
  const { db, yearId, ana, benny } = busyWeek();
  expect(missedFor(db, yearId, ana, ...WEEK)).toMatchObject([
    { blockLabel: 'Reading', times: 1, minutes: 45, causes: ['OT', 'Speech'] },
  ]);
  expect(missedFor(db, yearId, benny, ...WEEK)).toMatchObject([
    { blockLabel: 'Math', times: 2, minutes: 40 },
    { blockLabel: 'Reading', times: 2, minutes: 20 },
  ]);
});

it.each([
  ['08:59', []],
  ['09:00', ['Speech 09:30']],
  ['09:29', ['Speech 09:30']],
  ['09:30', ['OT 09:45']],
  ['09:50', ['Owls 10:20', 'Owls 10:20']],
])('knows who is out at %s', (time, out) => {
  const { db, yearId } = busyWeek();
  expect(outNowFor(db, yearId, TUESDAY, time).map(({ name, back }) => `${name} ${back}`)).toEqual(out);
});

it('says who would miss an event, and because of what', () => {
  const { db, yearId } = busyWeek();
  expect(eventConflicts(db, yearId, { date: TUESDAY, start: '09:30', end: '11:00' })).toMatchObject({
    students: [{ name: 'Ana' }, { name: 'Benny' }, { name: 'Chloe' }],
    services: [
      { name: 'Owls', count: 2, students: ['Benny', 'Chloe'] },
      { name: 'OT', count: 1, students: ['Ana'] },
    ],
  });
});
