import { beforeEach, expect, it } from 'vitest';
import type { Db } from '../db/sql';
import { type Classroom, classroom, testDatabase } from '../db/testing';
import { createAdult } from './adults';
import { logContact, voidContactEntry } from './contacts';
import { sectionStaleness } from './staleness';

let db: Db;
let room: Classroom;

beforeEach(() => {
  db = testDatabase();
  room = classroom(db);
});

const talk = (
  studentId: string,
  date: string,
  { tone = 'neutral' as 'neutral' | 'concern', summary = 'Spoke' as string | null, to = [] as string[] } = {},
) =>
  logContact(db, {
    yearId: room.yearId,
    studentIds: [studentId],
    method: 'call',
    direction: 'out',
    tone,
    occurredAt: `${date}T09:15:00`,
    perStudent: { [studentId]: { summary, recipientIds: to } },
  })[0]?.id ?? '';
const stale = (asOf: string, staleWeeks?: number) => sectionStaleness(db, { ...room, asOf, staleWeeks });

it('puts the families longest unheard of first, and counts only what was about their child', () => {
  const [ana, benny, chloe, dev] = room.studentIds;
  const [rosa, abe] = ['Rosa', 'Abe'].map(
    (name) => createAdult(db, { studentId: ana, kind: 'guardian', name }).id,
  );
  talk(ana, '2026-10-05', { to: [rosa ?? ''] });
  talk(ana, '2026-08-28');
  talk(benny, '2026-10-06', { tone: 'concern' });
  // None of Chloe's contacts counts: one has no summary, one was removed, and one is still to come.
  talk(chloe, '2026-10-06', { summary: ' ' });
  voidContactEntry(db, talk(chloe, '2026-10-06'), 'Wrong family');
  talk(chloe, '2026-11-18');
  talk(dev, '2026-10-06');

  const rows = stale('2026-11-17');
  expect(rows.map(({ name, daysSince, flags }) => [name, daysSince, flags])).toEqual([
    ['Chloe', null, ['zero-ytd', 'no-contact']],
    ['Ana', 43, ['no-contact']],
    ['Benny', 42, ['concern-unanswered']],
    ['Dev', 42, []],
  ]);
  expect(rows[1]).toMatchObject({
    lastContact: '2026-10-05',
    countThisPeriod: 1,
    adults: [
      { id: abe, name: 'Abe' },
      { id: rosa, name: 'Rosa' },
    ],
    perAdult: [
      { adultId: abe, lastContact: null, daysSince: null },
      { adultId: rosa, lastContact: '2026-10-05', daysSince: 43 },
    ],
  });
  expect(stale('2026-11-17', 0).every(({ flags }) => flags.includes('no-contact'))).toBe(true);

  talk(benny, '2026-11-16');
  expect(stale('2026-11-17').at(-1)).toMatchObject({ name: 'Benny', flags: [] });
});

it('refuses a year that is gone', () => {
  expect(() => sectionStaleness(db, { ...room, yearId: 'gone' })).toThrow(
    'That school year no longer exists.',
  );
});
