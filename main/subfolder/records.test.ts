import { beforeEach, expect, it } from 'vitest';
import { PACKET_PAGES } from '#shared/subfolder/kinds';
import type { Db } from '../db/sql';
import { type Classroom, classroom, testDatabase } from '../db/testing';
import { getPlan, savePlan, writtenPlan } from './plans';
import { packetPreferences, setPacketPreference } from './preferences';
import { listProcedures, removeProcedure, saveProcedure } from './procedures';

let db: Db;
let room: Classroom;

beforeEach(() => {
  db = testDatabase();
  room = classroom(db);
});

it('keeps procedures in their order, a new one at the end', () => {
  const add = (title: string, sort?: number) =>
    saveProcedure(db, { ...room, kind: 'other', title, body: ' as typed ', sort })?.id ?? '';
  const titles = () => listProcedures(db, room.sectionId).map(({ title, sort }) => `${sort} ${title}`);
  add(' Bathroom ');
  const arrival = add('Arrival');
  add('Drills', 5);
  const tablets = add('Tablets');
  expect(titles()).toEqual(['0 Bathroom', '1 Arrival', '5 Drills', '6 Tablets']);

  const corrected = { ...room, id: tablets, kind: 'tech', title: 'A tablet each', body: '' } as const;
  expect(saveProcedure(db, corrected)).toMatchObject({ kind: 'tech', sort: 0, body: '' });
  removeProcedure(db, arrival);
  expect(titles()).toEqual(['0 A tablet each', '0 Bathroom', '5 Drills']);
  expect(saveProcedure(db, { ...corrected, id: arrival })).toBeUndefined();
  expect(() => saveProcedure(db, { ...corrected, title: '  ' })).toThrow('A procedure needs a title.');
});

it('keeps one plan for a class and a day, and no other day’s in its place', () => {
  const plan = { ...room, targetDate: '2026-10-09' };
  const { id } = savePlan(db, { ...plan, body: 'Math' });
  expect(savePlan(db, { ...plan, body: 'Math, then reading' }).id).toBe(id);
  expect(getPlan(db, room.sectionId, '2026-10-09')?.body).toBe('Math, then reading');
  expect(getPlan(db, room.sectionId, '2026-10-12')).toBeNull();
  savePlan(db, { ...plan, body: ' \n' });
  expect(writtenPlan(db, room.sectionId, '2026-10-09')).toBeNull();
});

it('has every page in the packet until she turns it off', () => {
  const { sectionId } = room;
  expect(Object.values(packetPreferences(db, sectionId))).toEqual(PACKET_PAGES.map(() => true));
  setPacketPreference(db, sectionId, 'sub-packet-jobs', false);
  expect(packetPreferences(db, sectionId)).toMatchObject({ 'sub-packet-jobs': false, 'seating-sub': true });
  setPacketPreference(db, sectionId, 'sub-packet-jobs', true);
  expect(packetPreferences(db, sectionId)['sub-packet-jobs']).toBe(true);
  expect(() => setPacketPreference(db, sectionId, 'emergency-kit', true)).toThrow(
    '"emergency-kit" is not a packet page.',
  );
});
