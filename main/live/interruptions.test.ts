/*
 * Tests the interruption clock with a system time that the tests set themselves. Starting, ending
 * and looking up the running interruption are checked together with the lost-time entries that
 * result. Each test starts with a new database, seeded categories and the time 09:12:40.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { classroom, testDatabase } from '../db/testing';
import { closeYear, createSection } from '../db/year';
import { listCategories, seedChipVocabulary } from '../losttime/categories';
import { listEntries, voidEntry } from '../losttime/entries';
import { endInterruption, openInterruption, startInterruption } from './interruptions';

/**
 * The text has no time zone, so it is read as local time, like the times the tests expect back.
 */
const at = (time: string) => vi.setSystemTime(new Date(`2026-10-06T${time}`));

let db: ReturnType<typeof testDatabase>;
let room: ReturnType<typeof classroom>;
let drill: string;

beforeEach(() => {
  db = testDatabase();
  room = classroom(db);
  seedChipVocabulary(db);
  // The categories must be seeded first, because the id is looked up by name.
  drill = listCategories(db).find(({ name }) => name === 'Drill')?.id ?? '';
  at('09:12:40');
  // Vitest runs the returned function after each test, so the real clock comes back even if the
  // test fails.
  return () => vi.useRealTimers();
});

it('runs from the first tap to the second, and is lost time from then on', () => {
  const { yearId, sectionId } = room;
  const started = startInterruption(db, { yearId, sectionId });
  at('09:20:00');
  // A second start seven minutes later returns the running interruption with its first start time.
  // It does not restart the clock.
  expect(startInterruption(db, { yearId, sectionId })).toEqual(started);
  expect(openInterruption(db, sectionId)).toEqual(started);
  const day = { yearId, from: '2026-10-06', to: '2026-10-06' };
  // An interruption that is still running is not an entry yet.
  expect(listEntries(db, day)).toEqual([]);

  at('09:30:05');
  const filed = endInterruption(db, { interruptionId: started.id, categoryId: drill, note: 'Early' });
  expect(filed).toEqual({
    ...started,
    ...{ categoryId: drill, categoryName: 'Drill', endedAt: '2026-10-06T09:30:05', note: 'Early' },
  });
  expect(openInterruption(db, sectionId)).toBeUndefined();
  // From 09:12:40 to 09:30:05 are 17 minutes and 25 seconds, which count as 17.
  expect(listEntries(db, day)).toMatchObject([{ id: started.id, minutes: 17, source: 'live' }]);
});

it('counts no night as lost time when the second tap was forgotten', () => {
  const { yearId, sectionId } = room;
  const { id: interruptionId, startedAt } = startInterruption(db, { yearId, sectionId });
  // Now the date differs from that of the start, so the start time is also stored as the end,
  // which gives 0 minutes.
  vi.setSystemTime(new Date('2026-10-12T08:05:00'));
  endInterruption(db, { interruptionId, categoryId: drill });
  const ever = { yearId, from: '1900-01-01', to: '2199-01-01' };
  expect(listEntries(db, ever)).toMatchObject([{ startedAt, minutes: 0 }]);
});

it('has one clock for each class and one for the whole school', () => {
  const { yearId, sectionId } = room;
  const other = createSection(db, { yearId, name: 'Room 13', gradeLevel: '4', isHomeroom: true }).id;
  // The place without a section is the whole school. The order must match the list of sections
  // looked up below, where null stands for it.
  const places = [{ yearId }, { yearId, sectionId }, { yearId, sectionId: other }];
  const started = places.map((place) => startInterruption(db, place).id);
  expect(new Set(started).size).toBe(3);
  expect([null, sectionId, other].map((place) => openInterruption(db, place)?.id)).toEqual(started);

  // Voiding also frees the clock, although the interruption never got an end time.
  voidEntry(db, started[1] ?? '', 'Pressed by mistake');
  expect(openInterruption(db, sectionId)).toBeUndefined();
});

it('files what runs when the year is closed, and refuses what cannot be', () => {
  const { yearId, sectionId } = room;
  const { id: interruptionId } = startInterruption(db, { yearId, sectionId });
  // Ending does not check the year, so a clock that still runs can be stopped after the closing.
  // Only a new start is refused.
  closeYear(db, yearId);
  const end = (id = interruptionId) => endInterruption(db, { interruptionId: id, categoryId: drill });
  // One second before the start. The refusal comes before the update, so the interruption is still
  // running for the next attempt.
  at('09:12:39');
  expect(() => end()).toThrow('An interruption cannot end before it started.');
  // An end equal to the start is accepted, as only an earlier one is refused.
  at('09:12:40');
  expect(end()).toMatchObject({ endedAt: '2026-10-06T09:12:40', note: null });
  expect(() => end('nobody')).toThrow('That interruption no longer exists.');
  expect(() => startInterruption(db, { yearId })).toThrow('is closed');
});
