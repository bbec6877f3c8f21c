import { beforeEach, expect, it } from 'vitest';
import type { Db } from '../db/sql';
import { classroom, testDatabase } from '../db/testing';
import { closeYear } from '../db/year';
import {
  clearOverride,
  dismissalOn,
  liveOverrides,
  type NewPattern,
  previewClearOverride,
  previewPatternChange,
  readOverride,
  readPattern,
  setOverride,
  setPattern,
} from './dismissal';

let db: Db;
let child: { studentId: string; yearId: string };
const MONDAY = '2026-10-05';

beforeEach(() => {
  db = testDatabase();
  const { yearId, studentIds } = classroom(db);
  child = { yearId, studentId: studentIds[0] };
});

const everyDay = (detail: string): NewPattern => ({
  ...child,
  kind: 'uniform',
  slots: [{ weekday: 0, method: 'bus', detail }],
});
const on = (date: string) => dismissalOn(db, child.studentId, child.yearId, date);

it('says which school days a new pattern changes, and changes none of them', () => {
  setPattern(db, everyDay('12'));
  const byWeekday: NewPattern = {
    ...child,
    kind: 'per-weekday',
    slots: [1, 2, 3, 4, 5].map((weekday) => ({
      weekday,
      method: weekday === 3 ? 'walker' : 'bus',
      detail: weekday === 3 ? null : '12',
    })),
  };
  expect(previewPatternChange(db, byWeekday, { from: MONDAY })).toEqual({
    changes: [
      { date: '2026-10-07', before: 'Bus — 12', after: 'Walker' },
      { date: '2026-10-14', before: 'Bus — 12', after: 'Walker' },
    ],
    daysChecked: 10,
  });
  expect(previewPatternChange(db, byWeekday, { from: '2027-06-28' }).daysChecked).toBe(3);
  expect(on('2026-10-07').method).toBe('bus');

  setPattern(db, byWeekday);
  expect(readPattern(db, child.studentId, child.yearId)?.slots).toHaveLength(5);
  const twice = { ...byWeekday, slots: [...byWeekday.slots, ...byWeekday.slots] };
  expect(() => setPattern(db, twice)).toThrow();
  expect(readPattern(db, child.studentId, child.yearId)?.slots).toHaveLength(5);
  expect(() => setPattern(db, { ...child, kind: 'alternating', slots: [] })).toThrow(
    'An alternating pattern needs the date week A starts.',
  );
});

it('keeps one instruction for a day, and none that was replaced comes back', () => {
  setPattern(db, everyDay('12'));
  const first = setOverride(db, { ...child, date: MONDAY, method: 'walker' });
  const second = setOverride(db, { ...child, date: MONDAY, method: 'pickup', detail: 'Aunt' });
  expect(liveOverrides(db, child.studentId, MONDAY, MONDAY)).toEqual([second]);
  expect(() => previewClearOverride(db, first.id, child.yearId)).toThrow(
    'That change has already been cleared.',
  );
  expect(previewClearOverride(db, second.id, child.yearId)).toEqual({
    changes: [{ date: MONDAY, before: 'Picked up — Aunt', after: 'Bus — 12' }],
    daysChecked: 1,
  });
  clearOverride(db, second.id, 'Wrong child');
  clearOverride(db, second.id, 'Pressed twice');
  expect([first, second].map(({ id }) => readOverride(db, id))).toEqual([first, second]);
  expect(on(MONDAY)).toMatchObject({ method: 'bus', source: 'pattern' });
  expect(db.prepare('SELECT void_reason FROM dismissal_override ORDER BY rowid').pluck().all()).toEqual([
    'superseded by a later instruction',
    'Wrong child',
  ]);
});

it('takes no change for a day that is not in the school year', () => {
  for (const date of ['2062-10-05', '2026-08-31'])
    expect(() => setOverride(db, { ...child, date, method: 'bus' })).toThrow(
      'This school year runs from 2026-09-01 to 2027-06-30. Check the date you typed.',
    );
});

it('writes nothing into a closed year', () => {
  closeYear(db, child.yearId);
  expect(() => setPattern(db, everyDay('12'))).toThrow('is closed');
  expect(() => previewPatternChange(db, everyDay('12'), { from: MONDAY })).toThrow('is closed');
  expect(() => setOverride(db, { ...child, date: MONDAY, method: null })).toThrow('is closed');
});
