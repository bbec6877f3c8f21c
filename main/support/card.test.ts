import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { BlobStore } from '../blobs/store';
import type { Db } from '../db/sql';
import { type Classroom, classroom, insertRow, TEST_KEY, testDatabase } from '../db/testing';
import { setPickupStatus } from '../family/pickup';
import { documentFreshness, recordDocumentPrint } from '../print/print-log';
import { provenDocument } from '../print/testing/proof';
import { addHealthFlag } from '../roster/health';
import { addAccommodation, voidAccommodation } from './accommodations';
import { supportBinderData, supportCardData } from './card';
import { addDesignation, voidDesignation } from './designations';
import { setServiceMinutes } from './service-minutes';
import { SUPPORT_CARD_WATCH } from './watch';

let db: Db;
let room: Classroom;

beforeEach(() => {
  db = testDatabase();
  room = classroom(db);
});

it('carries the plan as it stands on its day, one guardian, and none of the teacher’s notes', () => {
  const { yearId, studentIds } = room;
  const [, studentId] = studentIds;
  const team = { studentId, yearId, caseManager: 'Ms. Ortiz' };
  addDesignation(db, { ...team, kind: 'iep', provider: 'Mr. Hale', reviewDate: '2026-11-02' });
  addDesignation(db, { ...team, kind: 'ell', label: 'Level 2' });
  const accommodate = (detail: string, from: string, until: string | null = null) =>
    addAccommodation(db, { studentId, category: 'testing', detail, from, until }).id;
  accommodate('Begins today', '2026-10-05');
  accommodate('Ended yesterday', '2026-09-01', '2026-10-05');
  voidAccommodation(db, accommodate('Removed', '2026-09-01'), 'A slip');
  setServiceMinutes(db, { studentId, label: 'Speech', minutesPerWeek: 60, note: 'For me' });
  addHealthFlag(db, studentId, { flag_type: 'allergy', description: 'Nuts', severity: 'critical' });
  const adult = (name: string, kind: string, priority: number) =>
    insertRow(db, 'adult', { student_id: studentId, name, kind, priority, email: 'at@home' });
  adult('Neighbour', 'other', 1);
  adult('Abe Brooks', 'guardian', 3);
  const adult_id = adult('Rosa Brooks', 'guardian', 2);
  insertRow(db, 'adult_phone', { adult_id, label: 'Work', number: '555 0199', sort: 2 });
  insertRow(db, 'adult_phone', { adult_id, label: 'Mobile', number: '555 0100', sort: 1 });

  const { payload } = provenDocument(db, 'support-card', { studentId, yearId, asOf: '2026-10-05' });
  expect(Object.assign({}, ...Object.values(payload).flat())).toEqual({
    id: studentId,
    goesBy: 'Benny',
    fullName: 'Benjamin Brooks',
    photo: null,
    designations: ['ELL (Level 2)', 'IEP'],
    accommodations: [{ category: 'testing', detail: 'Begins today', from: '2026-10-05', until: null }],
    services: [{ label: 'Speech', minutesPerWeek: 60 }],
    contacts: {
      caseManagers: ['Ms. Ortiz'],
      providers: ['Mr. Hale'],
      primaryGuardian: { name: 'Rosa Brooks', phone: '555 0100' },
    },
    reviewDates: [{ designation: 'IEP', review: '2026-11-02', renewal: null }],
    health: [{ type: 'allergy', severity: 'critical', description: 'Nuts', action: null }],
  });
});

it('makes a binder set of the children with a plan, and prints without a photo that cannot be read', () => {
  const { yearId, sectionId, studentIds } = room;
  const [ana, , , dev] = studentIds;
  const [, , ended = ''] = studentIds.map(
    (studentId) => addDesignation(db, { studentId, yearId, kind: '504' }).id,
  );
  voidDesignation(db, ended, 'Plan ended');

  const folder = mkdtempSync(join(tmpdir(), 'orvane-photos-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const blobs = new BlobStore(join(folder, 'blobs'), join(folder, 'temp'), TEST_KEY, db);
  const photograph = (studentId: string) => {
    const { blobId } = blobs.importBytes(Buffer.from('face'), { name: 'face.png', mime: 'image/png' });
    db.prepare('UPDATE student SET photo_blob_id = ? WHERE id = ?').run(blobId, studentId);
    return blobId;
  };
  photograph(dev);
  rmSync(blobs.pathFor(photograph(ana)));

  const { payload, params } = supportBinderData(db, sectionId, { blobs });
  expect(params.sectionName).toBe('Room 12');
  expect(payload['ID-GN'].map(({ goesBy }) => goesBy)).toEqual(['Ana', 'Benny', 'Dev']);
  expect(payload['ID-P'].map(({ photo }) => photo)).toEqual([null, null, 'data:image/png;base64,ZmFjZQ==']);
});

it('names no parent who must not collect the child, and is out of date once one is barred', () => {
  const { yearId, studentIds } = room;
  const [studentId] = studentIds;
  const [abe = '', rosa = ''] = ['Abe', 'Rosa'].map((name) =>
    insertRow(db, 'adult', { student_id: studentId, name, kind: 'guardian' }),
  );
  const scope = { kind: 'student', id: studentId, yearId } as const;
  const today = '2026-10-05';
  const bar = (adultId: string, from: string) =>
    setPickupStatus(db, { studentId, adultId, status: 'not-authorized', from });
  const guardian = (asOf = today) =>
    supportCardData(db, studentId, { asOf }).payload['SUP-CON'][0]?.contacts.primaryGuardian?.name;
  const changed = (day = today) => documentFreshness(db, SUPPORT_CARD_WATCH, scope, day).changed;

  recordDocumentPrint(db, SUPPORT_CARD_WATCH, { ...scope, asOf: today });
  setPickupStatus(db, { studentId, adultId: rosa, status: 'authorized', from: today });
  expect([guardian(), changed()]).toEqual(['Abe', []]);
  bar(abe, '2026-10-12');
  expect([guardian(), guardian('2026-10-12')]).toEqual(['Abe', 'Rosa']);
  recordDocumentPrint(db, SUPPORT_CARD_WATCH, { ...scope, asOf: today });
  expect([changed(), changed('2026-10-12')]).toEqual([[], ['pickup authorization']]);
  bar(rosa, today);
  // Rosa is barred under this second entry of her name as well.
  insertRow(db, 'adult', { student_id: studentId, name: 'ROSA', kind: 'guardian' });
  expect(guardian('2026-10-12')).toBeUndefined();
});

it('refuses a card for nobody', () => {
  expect(() => supportCardData(db, 'gone')).toThrow('That student no longer exists.');
});
