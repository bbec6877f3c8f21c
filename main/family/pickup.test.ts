import { beforeEach, describe, expect, it } from 'vitest';
import { applyPlan, bansEndedBy, effectiveOn, type PickupRange, planClip } from '#shared/family/pickup';
import type { PickupStatus } from '#shared/family/replies';
import { addDays } from '#shared/time';
import type { Db } from '../db/sql';
import { classroom, testDatabase } from '../db/testing';
import { mergeStudents } from '../roster/merge';
import { createAdult } from './adults';
import { pickupForDocuments, pickupHistory, pickupOn, pickupRanges, setPickupStatus } from './pickup';
import { voidAdult } from './removal';

let db: Db;
let ana: string;
let benny: string;

beforeEach(() => {
  db = testDatabase();
  [ana, benny] = classroom(db).studentIds;
});

const adult = (name: string, studentId = ana) =>
  createAdult(db, { studentId, kind: 'guardian', name, relationship: 'aunt' }).id;
const set = (adultId: string, status: PickupStatus, from: string, until: string | null = null) =>
  setPickupStatus(db, { studentId: ana, adultId, status, from, until, note: `${status} since ${from}` });
const holds = (date: string, studentId = ana) =>
  pickupOn(db, studentId, date).effective.map(({ adult: { name }, status }) => `${name}: ${status}`);

describe('a new range', () => {
  /** A repeatable stand-in for chance. */
  const dice = (seed: number) => (sides: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % sides;
  };

  it('gives every adult one answer a day, the last one given, whatever the order of changes', () => {
    const days = Array.from({ length: 24 }, (_, index) => addDays('2026-12-20', index));
    for (let seed = 1; seed <= 12; seed += 1) {
      const roll = dice(seed);
      const adults = [adult(`A${seed}`), adult(`B${seed}`)];
      const lastWord = new Map<string, PickupStatus>();
      let stored: PickupRange[] = [];
      for (let step = 0; step < 10; step += 1) {
        const adultId = adults[roll(2)] ?? '';
        const status = roll(2) ? 'authorized' : 'not-authorized';
        const first = roll(days.length - 1);
        const last = roll(3) ? first + 1 + roll(days.length - first) : null;
        const [from = '', until = null] = [days[first], last === null ? null : days[last]];
        for (const day of days.slice(first, until ? (last ?? 0) : undefined))
          lastWord.set(`${adultId} ${day}`, status);

        const range = { adultId, status, from, until } as const;
        const planned = applyPlan(stored, planClip(stored, range), { ...range, id: 'new' });
        stored = set(adultId, status, from, until).filter(({ adultId }) => adults.includes(adultId));
        for (const ranges of [planned, stored]) {
          const answers = days.flatMap((day) =>
            effectiveOn(ranges, day).effective.map((entry): [string, PickupStatus] => {
              expect(entry.conflicted).toBe(false);
              return [`${entry.adultId} ${day}`, entry.status];
            }),
          );
          expect(new Map(answers.sort())).toEqual(new Map([...lastWord].sort()));
        }
      }
    }
  });

  it('leaves what it took in the history', () => {
    const rosa = adult('Rosa');
    set(rosa, 'authorized', '2026-09-01');
    set(rosa, 'not-authorized', '2027-03-03', '2027-03-17');
    expect(pickupRanges(db, ana).map(({ status, from, until }) => [status, from, until])).toEqual([
      ['authorized', '2026-09-01', '2027-03-03'],
      ['not-authorized', '2027-03-03', '2027-03-17'],
      ['authorized', '2027-03-17', null],
    ]);
    set(rosa, 'authorized', '2027-03-10');
    const whole = { previousStatus: 'authorized', previousFrom: '2026-09-01', previousUntil: null };
    expect(pickupHistory(db, ana)).toMatchObject([
      { action: 'created', previousStatus: null },
      { action: 'clipped', previousStatus: 'not-authorized', previousUntil: '2027-03-17' },
      { action: 'superseded', previousStatus: 'authorized', previousFrom: '2027-03-17' },
      { action: 'created' },
      { action: 'split', ...whole },
      { action: 'split', ...whole },
      { action: 'created' },
    ]);
  });

  it('is refused when it is empty, or for an adult of another child', () => {
    expect(() => set(adult('Rosa'), 'authorized', '2026-10-05', '2026-10-05')).toThrow(
      'A pickup range must end after it starts.',
    );
    expect(() => set(adult('Rosa', benny), 'not-authorized', '2026-10-05')).toThrow(
      'That adult no longer exists.',
    );
    expect(pickupHistory(db, ana)).toEqual([]);
  });
});

it('answers for its date: who must not first, and each adult’s next change', () => {
  const [rosa, abe, zed] = [adult('Rosa'), adult('abe'), adult('Zed')];
  set(rosa, 'authorized', '2026-09-01');
  set(abe, 'authorized', '2026-09-01');
  set(zed, 'authorized', '2026-10-12');
  set(zed, 'not-authorized', '2026-11-02');
  set(rosa, 'not-authorized', '2026-10-12');

  expect(holds('2026-10-11')).toEqual(['abe: authorized', 'Rosa: authorized']);
  expect(holds('2026-10-12')).toEqual(['Rosa: not-authorized', 'abe: authorized', 'Zed: authorized']);
  const { upcoming, bans } = pickupOn(db, ana, '2026-10-11');
  expect(upcoming.map(({ adult, status, from }) => [adult.name, status, from])).toEqual([
    ['Rosa', 'not-authorized', '2026-10-12'],
    ['Zed', 'authorized', '2026-10-12'],
  ]);
  // Zed's next change is no warning, but letting them collect from today would end one.
  expect(bansEndedBy(bans, { adultId: zed, from: '2026-10-11', until: null })).toMatchObject([
    { from: '2026-11-02' },
  ]);
  expect(bansEndedBy(bans, { adultId: zed, from: '2026-10-11', until: '2026-11-02' })).toEqual([]);

  const printed = pickupForDocuments(db, ana, '2026-10-11');
  expect(printed.effective.map(({ adult }) => adult.name)).toEqual(['abe', 'Rosa']);
  expect(JSON.stringify(printed)).not.toContain('since');
});

it('names the next real change, and not a range that only says the same again', () => {
  const rosa = adult('Rosa');
  set(rosa, 'authorized', '2026-09-01');
  set(rosa, 'authorized', '2026-10-12');
  const next = () => pickupOn(db, ana, '2026-10-05').upcoming.map(({ status, from }) => [status, from]);
  expect(next()).toEqual([]);
  set(rosa, 'not-authorized', '2026-11-02');
  expect(next()).toEqual([['not-authorized', '2026-11-02']]);
  expect(pickupRanges(db, ana)).toHaveLength(3);
});

it('keeps a warning through a merge, beside the permission of the other record', () => {
  const spare = adult('Rosa', benny);
  setPickupStatus(db, {
    studentId: benny,
    adultId: spare,
    status: 'not-authorized',
    from: '2026-09-01',
  });
  set(adult('Rosa'), 'authorized', '2026-09-01');
  mergeStudents(db, { survivorId: ana, mergedId: benny });
  for (const id of [ana, benny])
    expect(holds('2026-10-05', id)).toEqual(['Rosa: not-authorized', 'Rosa: authorized']);
  setPickupStatus(db, { studentId: benny, adultId: spare, status: 'authorized', from: '2026-10-05' });
  expect(holds('2026-10-05')).toEqual(['Rosa: authorized', 'Rosa: authorized']);
});

it('shows the stricter of two answers, and says so, should the table ever hold both', () => {
  const rosa = adult('Rosa');
  set(rosa, 'authorized', '2026-09-01');
  db.exec('DROP TRIGGER trg_pickup_no_overlap_insert');
  db.prepare(
    `INSERT INTO pickup_authorization SELECT 'x', student_id, adult_id, 'not-authorized', NULL, '2026-09-02', NULL,
       created_at, updated_at FROM pickup_authorization`,
  ).run();
  expect(pickupOn(db, ana, '2026-10-05')).toMatchObject({
    effective: [{ status: 'not-authorized', from: '2026-09-02', conflicted: true }],
    conflicts: [rosa],
  });
  voidAdult(db, rosa, 'Not one of ours', { confirmed: true });
  expect(pickupOn(db, ana, '2026-10-05').effective).toEqual([]);
});
