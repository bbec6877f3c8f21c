import { beforeEach, expect, it } from 'vitest';
import type { Payload } from '#shared/ipc/contract';
import type { Db } from '../db/sql';
import { classroom, testDatabase } from '../db/testing';
import { closeYear } from '../db/year';
import { draftedContacts } from '../family/contacts';
import { state } from '../state';
import { behaviorChannels } from './channels';

let db: Db;
let yearId: string;
let ana: string;
let benny: string;

beforeEach(() => {
  db = testDatabase();
  state.db = db;
  const room = classroom(db);
  yearId = room.yearId;
  [ana, benny] = room.studentIds;
});

const create = (entry: Partial<Payload<'behavior:create'>['entry']> = {}) =>
  behaviorChannels['behavior:create']({
    entry: { yearId, kind: 'positive', students: [{ studentId: ana, parentContacted: true }], ...entry },
  });

it('starts a family contact for each child whose family was called, once', () => {
  const reply = create({ students: [{ studentId: ana, parentContacted: true }, { studentId: benny }] });
  const entryId = reply.needsConversion ? '' : reply.entry.id;
  expect(draftedContacts(db, ana)).toMatchObject([{ tone: 'positive', topics: ['behavior'] }]);
  expect(draftedContacts(db, benny)).toEqual([]);

  for (const parentContacted of [true, false, true])
    behaviorChannels['behavior:set-flags']({ entryId, studentId: benny, parentContacted });
  expect(draftedContacts(db, benny)).toHaveLength(1);

  closeYear(db, yearId);
  const setFlag = () =>
    behaviorChannels['behavior:set-flags']({ entryId, studentId: ana, parentContacted: false });
  expect(setFlag().entry?.students).toMatchObject([{ parentContacted: false }, { parentContacted: true }]);
});

it('logs nothing when the contact cannot be started, or a name is left to convert', () => {
  expect(create({ narrative: 'Benny helped.' })).toMatchObject({
    needsConversion: true,
    reports: [{ field: 'narrative', hits: [{ matched: 'Benny', candidates: [benny] }] }],
  });
  db.exec(
    `CREATE TRIGGER no_contacts BEFORE INSERT ON contact_call BEGIN SELECT RAISE(ABORT, 'No room.'); END`,
  );
  expect(() => create()).toThrow('No room.');
  expect(behaviorChannels['behavior:timeline']({ studentId: ana, yearId }).entries).toEqual([]);
});
