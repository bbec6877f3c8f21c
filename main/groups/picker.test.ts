/*
 * Tests the fair picker against a database that is set up again for each test with four children,
 * a class and a helper for pull-outs. The usual path is to open a session, draw from it, and
 * record the outcome, since a draw by itself stores nothing. Weights are compared by position, so
 * they depend on the order of the class list. Fixed dates around the window of 30 days show which
 * picks count.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { PickOutcome } from '#shared/groups/kinds';
import { addDays } from '#shared/time';
import { randomFrom } from '../../sample/random';
import { insertRow } from '../db/testing';
import { TUESDAY, testPullouts } from '../pullout/testing';
import { addColdCallFree } from './cold-call';
import { drawNext, listPickerSessions, readPickerSession, recordPick, startPickerSession } from './picker';

let room: ReturnType<typeof testPullouts>;
beforeEach(() => {
  room = testPullouts();
});

const open = (date: string, time?: string) => startPickerSession(room.db, { ...room, date, time });
const record = (sessionId: string, studentId: string, outcome: PickOutcome = 'picked') =>
  recordPick(room.db, { sessionId, studentId, outcome });
const markAbsent = (student_id: string, day_date: string) =>
  insertRow(room.db, 'attendance_day', {
    ...{ student_id, day_date, year_id: room.yearId, section_id: room.sectionId },
    ...{ status: 'absent', absence_reason: 'illness', absence_excused: 1 },
  });

/**
 * The tests expect a child who joins to come after the four others in the class list, and so last
 * in the weights.
 */
const join = (first_name: string, join_date: string) => {
  const student_id = insertRow(room.db, 'student', { first_name, last_name: 'Zorn' });
  insertRow(room.db, 'enrollment', {
    ...{ student_id, section_id: room.sectionId, year_id: room.yearId, join_date },
  });
  return student_id;
};

it('draws, of those who could be called, only whoever was picked least in the last 30 days', () => {
  const { db, studentIds, service } = room;
  for (const name of ['Eli', 'Fay', 'Gus', 'Hana', 'Ivo', 'Jun']) join(name, '2026-09-01');
  const [ana, benny, chloe] = studentIds;
  const rng = randomFrom('3').next;
  const picked: { date: string; studentId: string }[] = [];
  const drawn = new Map<string, number>();

  // Eight Tuesdays with four sessions each. Ana is absent on some of them, Benny has speech at ten, and Chloe is
  // cold-call-free for a while.
  service(benny);
  addColdCallFree(db, { studentId: chloe, from: '2026-10-20', until: '2026-11-03' });
  for (let week = 0; week < 8; week += 1) {
    const date = addDays(TUESDAY, 7 * week);
    // The first and the last day of the cold-call-free range both count as free. Benny is spared
    // every week, because his pull-out covers 10:10.
    const spared = date >= '2026-10-20' && date <= '2026-11-03' ? [benny, chloe] : [benny];
    if (week % 3 === 0) markAbsent(ana, date);
    if (week % 3 === 0) spared.push(ana);
    for (let round = 0; round < 4; round += 1) {
      const session = open(date, '10:10');
      expect(session.participants).toHaveLength(10 - spared.length);
      let notReady: string | null = null;
      for (let turn = 0; turn < 3; turn += 1) {
        const { studentId } = drawNext(db, session.id, rng);
        // Counts real picks from the test's own record, with the day exactly 30 days back
        // included.
        const times = (id: string | null) =>
          picked.filter((pick) => pick.studentId === id && pick.date >= addDays(date, -30)).length;
        // Ana and Chloe are left out because a child who was away starts level with the others, so
        // their real count can be lower than the count the picker uses.
        const neverAway = session.participants.filter((id) => ![ana, chloe, notReady].includes(id));
        // While `notReady` is null, this also rules out a draw of nobody.
        expect([...spared, notReady]).not.toContain(studentId);
        // Not an exact match, since Ana or Chloe may be drawn with fewer real picks than the
        // others.
        expect(times(studentId)).toBeLessThanOrEqual(Math.min(...neverAway.map(times)));
        if (!studentId) break;
        drawn.set(studentId, (drawn.get(studentId) ?? 0) + 1);
        const outcome = rng() < 0.8 ? 'picked' : 'skipped';
        record(session.id, studentId, outcome);
        if (outcome === 'picked') picked.push({ date, studentId });
        notReady = outcome === 'skipped' ? studentId : null;
      }
    }
  }
  // Everybody but Benny out of ten children.
  expect(drawn.size).toBe(9);
});

it('starts whoever was away or is new level with the others, and makes up for nothing later', () => {
  const { db, studentIds } = room;
  const [ana, benny, chloe, dev] = studentIds;
  const call = (date: string, ...children: string[]) => {
    const { id } = open(date);
    for (const child of children) record(id, child);
  };
  // Opens a new session for the date, so the weights cover those who can be called on that day.
  const inTheHat = (date: string) => drawNext(db, open(date).id).weights;
  addColdCallFree(db, { studentId: chloe, from: '2026-10-01', until: '2026-10-30' });
  // All four days lie in Chloe's free time and within 30 days of November 2, so the other three
  // have four picks each when she returns.
  for (const day of ['05', '12', '19', '26']) call(`2026-10-${day}`, ana, benny, dev);
  join('Eli', '2026-11-02');
  // Chloe and Eli have no picks and the others have four, yet all weights are 1. With plain
  // counts, only those two would get a 1.
  expect(inTheHat('2026-11-02')).toEqual([1, 1, 1, 1, 1]);
  call('2026-11-02', chloe);
  expect(inTheHat('2026-11-03')).toEqual([1, 1, 0, 1, 1]);
  // Now all but Eli have been called once since he joined, so he alone is in the lowest tier on
  // the later dates.
  call('2026-11-03', ...studentIds.filter((id) => id !== chloe));
  // The turns with which Chloe started expire on the same days as those of the others. So she does not become the least
  // called.
  for (const date of ['2026-11-12', '2026-11-20', '2026-12-01'])
    expect(inTheHat(date)).toEqual([0, 0, 0, 0, 1]);
});

it('gives everybody in the lowest tier the same chance', () => {
  const { db, studentIds } = room;
  const { id } = open(TUESDAY);
  record(id, studentIds[3]);
  const rng = randomFrom('11').next;
  const times = new Map<string | null, number>();
  // `drawNext` records nothing, so the counts stay the same through all 3000 draws. Three children
  // share the lowest tier, and each should come up about 1000 times.
  for (let run = 0; run < 3000; run += 1) {
    const { studentId } = drawNext(db, id, rng);
    times.set(studentId, (times.get(studentId) ?? 0) + 1);
  }
  expect([...times.keys()].sort()).toEqual(studentIds.slice(0, 3).sort());
  for (const count of times.values()) expect(Math.abs(count - 1000)).toBeLessThan(120);
});

it('forgets a pick after 30 days', () => {
  const { db, studentIds } = room;
  const [ana, benny, , dev] = studentIds;
  record(open('2026-09-30').id, ana);
  record(open('2026-10-01').id, benny);
  record(open('2026-11-01').id, dev);
  // The window for October 31 begins on October 1. Benny's pick on that day still counts, Ana's on
  // September 30 no longer does, and Dev's on November 1 is after the session.
  expect(drawNext(db, open('2026-10-31').id)).toMatchObject({ weights: [1, 0, 1, 1], eligible: studentIds });
});

it('counts no skip, and draws somebody else after one, if there is anybody', () => {
  const { db, studentIds } = room;
  const [ana, benny, chloe, dev] = studentIds;
  const { id } = open(TUESDAY);
  for (const child of [ana, benny, dev]) record(id, child);
  record(id, chloe, 'skipped');
  // Chloe has the fewest picks, but the skip sets her count to infinity for this draw, so the
  // other three tie at one pick.
  expect(drawNext(db, id).weights).toEqual([1, 1, 0, 1]);
  record(id, ana, 'skipped');
  // Only the last skip holds a child back. With Ana skipped, Chloe is back at 0 picks, which shows
  // that her own skip was not counted.
  expect(drawNext(db, id).weights).toEqual([0, 0, 1, 0]);

  const nextDay = addDays(TUESDAY, 1);
  for (const child of [ana, benny, dev]) markAbsent(child, nextDay);
  const alone = open(nextDay).id;
  record(alone, chloe, 'skipped');
  // With Chloe alone, infinity is also the lowest count, so her weight is 1 and she is drawn
  // again.
  expect(drawNext(db, alone).studentId).toBe(chloe);
});

it('asks about pull-outs for a moment only: the given one, or now', () => {
  const { service, studentIds } = room;
  const [ana, ...others] = studentIds;
  service(ana);
  // Registered before the clock is replaced, so the real one returns even if an assertion fails.
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${TUESDAY}T10:10:00`) });
  // The session is for today and has no time, so the clock decides: at 10:10 Ana is out.
  expect(open(TUESDAY).participants).toEqual(others);
  // The end of a pull-out is not part of it: at 10:30 Ana is back, while at 10:29 she is still
  // out.
  expect(open(TUESDAY, '10:30').participants).toEqual(studentIds);
  const nextWeek = addDays(TUESDAY, 7);
  // On another day without a given time there is no moment to look up, so pull-outs do not count.
  expect(open(nextWeek).participants).toEqual(studentIds);
  expect(open(nextWeek, '10:29').participants).toEqual(others);
});

it('keeps who could be called as it was when the session was opened', () => {
  const { db, sectionId, studentIds } = room;
  const [ana, benny, chloe, dev] = studentIds;
  markAbsent(dev, TUESDAY);
  const { id } = open(TUESDAY);
  // These ranges begin after the session was opened. Its stored list does not change, so the picks
  // below are still accepted.
  for (const child of [ana, benny, chloe]) addColdCallFree(db, { studentId: child, from: TUESDAY });
  // The rejected pick stores nothing, so the next one still gets `sort` 0.
  expect(() => record(id, dev)).toThrow('That student was not eligible when this session started.');
  record(id, benny, 'skipped');
  record(id, ana);
  expect(readPickerSession(db, id)).toMatchObject({
    participants: [ana, benny, chloe],
    picks: [
      { studentId: benny, outcome: 'skipped', sort: 0 },
      { studentId: ana, outcome: 'picked', sort: 1 },
    ],
  });

  // Now three children are cold-call-free and Dev is absent. A session without participants is
  // still stored and listed.
  const empty = open(TUESDAY);
  expect(drawNext(db, empty.id)).toEqual({ studentId: null, weights: [], eligible: [] });
  // Both sessions have the same date, so the one created later comes first. `pickCount` is 1
  // because Benny's skip does not count.
  expect(listPickerSessions(db, sectionId)).toEqual([
    { id: empty.id, date: TUESDAY, participantCount: 0, pickCount: 0 },
    { id, date: TUESDAY, participantCount: 3, pickCount: 1 },
  ]);
  expect(() => drawNext(db, 'gone')).toThrow('That picker session no longer exists.');
});
