import { beforeEach, expect, it } from 'vitest';
import type { Db } from '../db/sql';
import { classroom, testDatabase } from '../db/testing';
import { closeYear } from '../db/year';
import { mergeStudents } from '../roster/merge';
import { createAdult } from './adults';
import {
  correctContactEntry,
  draftContactFromBehavior,
  draftedContacts,
  individualizeEntry,
  listContactEntries,
  logContact,
  voidContactEntry,
} from './contacts';

let db: Db;
let yearId: string;
let ana: string;
let benny: string;
let chloe: string;

beforeEach(() => {
  db = testDatabase();
  const room = classroom(db);
  yearId = room.yearId;
  [ana, benny, chloe] = room.studentIds;
});

const call = { method: 'call', direction: 'out', tone: 'neutral' } as const;

it('logs one call about several children as an entry each, with what is about one of them alone', () => {
  mergeStudents(db, { survivorId: benny, mergedId: chloe });
  const mother = createAdult(db, { studentId: ana, kind: 'guardian', name: 'Inés' });
  const [first, second] = logContact(db, {
    ...call,
    yearId,
    studentIds: [ana, chloe],
    commonNote: 'Trip on Friday',
    perStudent: {
      [ana]: { topics: ['logistics', 'academic'], recipientIds: [mother.id] },
      [chloe]: { summary: 'Needs boots', followUpDate: '2026-10-09' },
    },
  });
  expect(first).toMatchObject({
    studentId: ana,
    commonNote: 'Trip on Friday',
    summary: null,
    topics: ['logistics', 'academic'],
    recipients: [{ adultId: mother.id, name: 'Inés' }],
    linkedCount: 2,
  });
  // Chloe's record was merged into Benny's, so what was entered under her id is filed for Benny.
  expect(second).toMatchObject({ studentId: benny, summary: 'Needs boots', followUpDate: '2026-10-09' });

  voidContactEntry(db, first?.id ?? '', 'Wrong child');
  expect(listContactEntries(db, ana)).toEqual([]);
  expect(listContactEntries(db, chloe)).toMatchObject([{ linkedCount: 2 }]);
  expect(() => individualizeEntry(db, first?.id ?? '', { summary: 'Late' })).toThrow(
    'That contact entry no longer exists.',
  );
});

it('writes nothing of a call that fails for one of its children, or into a closed year', () => {
  expect(() => logContact(db, { ...call, yearId, studentIds: [ana, ana] })).toThrow();
  expect(() => logContact(db, { ...call, yearId, studentIds: [] })).toThrow(
    'A contact entry needs at least one student.',
  );
  closeYear(db, yearId);
  expect(() => logContact(db, { ...call, yearId, studentIds: [ana] })).toThrow('is closed');
  expect(db.prepare('SELECT * FROM contact_call').all()).toEqual([]);
});

it('keeps every earlier wording of a corrected entry', () => {
  const logged = logContact(db, { ...call, yearId, studentIds: [ana] })[0];
  const id = logged?.id ?? '';
  individualizeEntry(db, id, { summary: 'Talked about maths', outcome: 'A tutor', topics: ['academic'] });
  correctContactEntry(db, id, { summary: ' Talked about reading ', reason: ' Mixed up ' });
  expect(correctContactEntry(db, id, { summary: 'Reading', outcome: null })).toMatchObject({
    summary: 'Reading',
    outcome: null,
    topics: ['academic'],
    edits: [
      { previousSummary: 'Talked about reading', previousOutcome: 'A tutor', reason: null },
      { previousSummary: 'Talked about maths', previousOutcome: 'A tutor', reason: 'Mixed up' },
    ],
  });
  expect(individualizeEntry(db, id, { topics: [] })).toMatchObject({ summary: 'Reading', topics: [] });
  expect(() => correctContactEntry(db, id, { summary: ' ' })).toThrow(
    'A correction needs the corrected wording.',
  );
});

it('drafts one contact for a behavior record and child, and never again once it was removed', () => {
  const record = { yearId, behaviorEntryId: 'b1', studentId: ana, occurredAt: '2026-10-05T10:15:00' };
  const draft = draftContactFromBehavior(db, record);
  expect(draft).toMatchObject({ ...call, tone: 'concern', topics: ['behavior'], summary: null });
  expect(draftContactFromBehavior(db, record)).toEqual(draft);
  draftContactFromBehavior(db, { ...record, studentId: benny });
  logContact(db, { ...call, yearId, studentIds: [ana], commonNote: 'behavior: the whole class was told' });
  expect(draftedContacts(db, ana)).toEqual([draft]);

  const id = draft?.id ?? '';
  individualizeEntry(db, id, { summary: 'We agreed on a plan' });
  expect(draftedContacts(db, ana)).toEqual([]);
  voidContactEntry(db, id, 'Never called');
  expect(draftContactFromBehavior(db, record)).toBeUndefined();
  expect(listContactEntries(db, ana)).toHaveLength(1);
});
