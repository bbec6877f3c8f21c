import { beforeEach, describe, expect, it } from 'vitest';
import { addDays, todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import { classroom, testDatabase } from '../db/testing';
import { mergeStudents } from '../roster/merge';
import { createAdult, listAdults, readAdult, updateAdult } from './adults';
import { listMedicalContacts, readMedicalContact, removeMedicalContact, setMedicalContact } from './medical';
import { addFamilyNote, hasCustodyFlag, listFamilyNotes, voidFamilyNote } from './notes';
import { setPhone } from './phones';
import { setPickupStatus } from './pickup';
import { previewRemovePhone, previewVoidAdult, removePhone, voidAdult } from './removal';

let db: Db;
let ana: string;
let benny: string;

beforeEach(() => {
  db = testDatabase();
  [ana, benny] = classroom(db).studentIds;
});

const adult = (name: string, details: Partial<Parameters<typeof createAdult>[1]> = {}) =>
  createAdult(db, { studentId: ana, kind: 'guardian', name, ...details }).id;
const phone = (adultId: string, number: string) => {
  setPhone(db, adultId, { label: 'mobile', number });
  return readAdult(db, adultId)?.phones.at(-1)?.id ?? '';
};

it('lists the adults in the order they are called, under every id of the child', () => {
  mergeStudents(db, { survivorId: ana, mergedId: benny });
  adult('Second', { priority: 2, studentId: benny, livesWith: true });
  const first = adult(' Beth ', { email: 'b@home', relationship: 'mother' });
  adult('abe', { kind: 'other' });
  expect(listAdults(db, benny).map(({ name, livesWith }) => [name, livesWith])).toEqual([
    ['Beth', false],
    ['abe', false],
    ['Second', true],
  ]);
  expect(updateAdult(db, first, { relationship: null, livesWith: true })).toMatchObject({
    name: 'Beth',
    relationship: null,
    email: 'b@home',
    livesWith: true,
  });
  expect(() => updateAdult(db, first, { name: ' ' })).toThrow('An adult needs a name.');
});

it('takes an edit only for a row of that adult or child that is still there', () => {
  const [rosa, abe] = [adult('Rosa'), adult('Abe')];
  const id = phone(rosa, '555 0100');
  const doctor = setMedicalContact(db, { studentId: ana, kind: 'doctor', name: 'Dr. Wu', phone: '555 0111' });
  const number = { label: 'work', number: '555 0199' };
  expect(() => setPhone(db, abe, { id, ...number })).toThrow('That number has already been removed.');
  expect(() => setMedicalContact(db, { ...doctor, studentId: benny })).toThrow('no longer on file');
  expect(setMedicalContact(db, { id: doctor.id, studentId: ana, kind: 'doctor', name: 'Dr. Wu' }).phone).toBe(
    null,
  );

  const left = phone(abe, '555 0103');
  removePhone(db, id, 'Wrong', { confirmed: true });
  removeMedicalContact(db, doctor.id, 'Moved');
  voidAdult(db, abe, 'Moved');
  expect(() => setPhone(db, rosa, { id, ...number })).toThrow('That number has already been removed.');
  for (const kept of [{}, { id: left }])
    expect(() => setPhone(db, abe, { ...number, ...kept })).toThrow('That adult no longer exists.');
  expect(() => setMedicalContact(db, { ...doctor, studentId: ana })).toThrow('no longer on file');
  expect(listMedicalContacts(db, ana)).toEqual([]);
  expect(readMedicalContact(db, doctor.id)).toEqual({ ...doctor, phone: null });
  // A removed number keeps its position, so the new one comes after it.
  phone(rosa, '555 0102');
  expect(
    db.prepare('SELECT sort FROM adult_phone WHERE adult_id = ? ORDER BY sort').pluck().all(rosa),
  ).toEqual([0, 1]);
  setPhone(db, rosa, { ...number, sort: 0 });
  expect(readAdult(db, rosa)?.phones.map((each) => each.number)).toEqual(['555 0199', '555 0102']);
});

it('flags custody for as long as there is a note about it', () => {
  addFamilyNote(db, { studentId: ana, body: 'Speaks Spanish at home' });
  const { id } = addFamilyNote(db, { studentId: ana, body: ' Court order ', isCustody: true });
  addFamilyNote(db, { studentId: ana, body: 'New baby', severity: 'caution' });
  expect(listFamilyNotes(db, ana).map(({ body }) => body)).toEqual([
    'Court order',
    'New baby',
    'Speaks Spanish at home',
  ]);
  expect(hasCustodyFlag(db, ana)).toBe(true);
  voidFamilyNote(db, id, 'Settled');
  voidFamilyNote(db, id, 'Again');
  expect(hasCustodyFlag(db, ana)).toBe(false);
  expect(db.prepare('SELECT void_reason FROM family_note WHERE id = ?').pluck().get(id)).toBe('Settled');
});

describe('removing', () => {
  const today = todayIso();
  const [soon, later] = [addDays(today, 7), addDays(today, 14)];
  type Range = ['authorized' | 'not-authorized', string];

  it.each<{ what: string; ranges: Range[]; others?: number; says: string[] }>([
    {
      what: 'the only adult who may collect, and is barred from next week',
      ranges: [
        ['authorized', today],
        ['not-authorized', soon],
      ],
      says: ['nobody else is authorised', `DO NOT RELEASE marker is due to take effect on ${soon}`],
    },
    {
      what: 'one of three',
      ranges: [['authorized', today]],
      others: 2,
      says: ['After this, 2 other adults are authorised.'],
    },
    {
      what: 'one who is barred today',
      ranges: [['not-authorized', today]],
      says: ['This adult is currently marked DO NOT RELEASE.'],
    },
    {
      what: 'one whose marker comes after a permission',
      ranges: [
        ['authorized', soon],
        ['not-authorized', later],
      ],
      says: [`authorised to collect this child on ${soon}`, `take effect on ${later}`],
    },
  ])('$what is said first and needs a yes', ({ ranges, others = 0, says }) => {
    const set = (adultId: string, [status, from]: Range) =>
      setPickupStatus(db, { studentId: ana, adultId, status, from });
    const rosa = adult('Rosa');
    for (const range of ranges) set(rosa, range);
    for (let index = 0; index < others; index += 1) set(adult('Other'), ['authorized', today]);

    const { changes, material } = previewVoidAdult(db, rosa);
    expect([material, changes]).toEqual([true, says.map((text) => expect.stringContaining(text))]);
    expect(() => voidAdult(db, rosa, 'Moved')).toThrow(/Confirm to go ahead\.$/);
    expect(() => voidAdult(db, rosa, ' ', { confirmed: true })).toThrow('needs a reason');
    voidAdult(db, rosa, 'Moved', { confirmed: true });
    expect(readAdult(db, rosa)).toBeUndefined();
  });

  it('one of two entries says that its DO NOT RELEASE passes to the other, and nothing of the other’s', () => {
    const [barred, again] = [adult('Marco Diaz'), adult('marco díaz')];
    setPickupStatus(db, { studentId: ana, adultId: again, status: 'authorized', from: today });
    setPickupStatus(db, { studentId: ana, adultId: barred, status: 'not-authorized', from: today });
    expect(previewVoidAdult(db, again)).toMatchObject({ changes: [], material: false });
    expect(previewVoidAdult(db, barred).changes).toEqual([
      'This adult is currently marked DO NOT RELEASE. That marker passes to the other entry called marco díaz, and stays on the emergency sheet.',
    ]);
  });

  it('an adult with nothing but numbers needs none', () => {
    const rosa = adult('Rosa');
    phone(rosa, '1');
    phone(rosa, '2');
    expect(previewVoidAdult(db, rosa).changes).toEqual([
      '2 phone numbers go with them, off the emergency sheet and out of the contact log’s list of people to call.',
    ]);
    voidAdult(db, rosa, 'Moved');
  });

  it('a number says whom nobody can reach any more', () => {
    const [rosa, abe] = [adult('Rosa', { email: 'r@home' }), adult('Abe')];
    const [mobile, work, last] = [phone(rosa, '1'), phone(rosa, '2'), phone(abe, '3')];
    expect(previewRemovePhone(db, mobile)).toMatchObject({ material: false, changes: [expect.any(String)] });
    removePhone(db, mobile, 'Old');
    expect(previewRemovePhone(db, work).changes).toEqual([
      expect.stringContaining('Their email address remains'),
      expect.stringContaining('the next time that sheet is printed'),
    ]);
    expect(() => removePhone(db, work, 'Old')).toThrow(/Confirm to go ahead\.$/);
    removePhone(db, work, 'Old', { confirmed: true });
    expect(previewRemovePhone(db, last).changes).toEqual([
      expect.stringContaining('no way to reach them'),
      expect.stringContaining('the last number on file for this child'),
      expect.any(String),
    ]);
    expect(() => previewRemovePhone(db, work)).toThrow('That number has already been removed.');
  });
});
