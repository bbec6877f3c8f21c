import { expect, it } from 'vitest';
import { updateAppointment } from '../../../main/conferences/appointments';
import { closeAppointment } from '../../../main/conferences/closing';
import { savePrep } from '../../../main/conferences/prep';
import { THURSDAY, testConferences } from '../../../main/conferences/testing';
import { createSection } from '../../../main/db/year';
import { logContact } from '../../../main/family/contacts';
import { provenDocument } from '../../../main/print/testing/proof';
import { updateStudent } from '../../../main/roster/records';
import { addAccommodation } from '../../../main/support/accommodations';
import { addDesignation } from '../../../main/support/designations';
import { linesOf } from '../../testing/paper';
import {
  ConferenceDaySchedule,
  ConferencePrep,
  ConferencePrepSupportAddendum,
  ConferenceSignup,
  ConferenceSlip,
} from './conferences';

it('prepares the teacher, with nothing that was said about other children', () => {
  const { db, yearId, roundId, sectionId, periodId, studentIds } = testConferences();
  const [ana, benny] = studentIds;
  const params = { roundId, studentId: ana, yearId, sectionId, gradingPeriodId: periodId };
  const print = () => linesOf(<ConferencePrep {...provenDocument(db, 'conference-prep', params)} />);
  const empty = print();
  expect(empty).toEqual(expect.arrayContaining(['Nothing logged this year.', 'No contact logged yet.']));
  expect(empty).not.toContain('Support');

  const contact = { yearId, method: 'call', direction: 'out', tone: 'concern' } as const;
  const said = (day: string, summary: string, followUpDate?: string) =>
    logContact(db, {
      ...{ ...contact, studentIds: [ana], occurredAt: `${day}T15:00:00` },
      perStudent: { [ana]: { summary, followUpDate } },
    });
  said('2026-09-07', 'The oldest');
  said('2026-09-08', 'Tired', '2020-01-01');
  said('2026-09-09', 'Better', '2999-01-01');
  logContact(db, {
    ...{ ...contact, studentIds: [ana, benny], occurredAt: '2026-09-10T15:00:00' },
    commonNote: 'About both',
  });
  addDesignation(db, { studentId: ana, yearId, kind: 'iep' });
  savePrep(db, { roundId, studentId: ana, strengths: 'Reads\nwell', concerns: ' ' });
  const page = print();
  const [contactAt, talkAt] = [page.indexOf('Last contact'), page.indexOf('To talk about')];
  expect(page.slice(contactAt, talkAt)).toEqual([
    'Last contact',
    '2026-09-10 · call · concern',
    '2026-09-09 · call · concern — Better',
    '2026-09-08 · call · concern — Tired',
    'Open follow-ups',
    'Family contact follow-up — due 2999-01-01',
  ]);
  expect(page.slice(talkAt)).toEqual([
    ...['To talk about', 'Strengths', 'Reads', 'well'],
    ...['Concerns', 'Goals', 'Discussion points'],
  ]);
});

it('makes a support page only for a child who was ticked', () => {
  const { db, roundId, studentIds } = testConferences();
  const [studentId] = studentIds;
  const params = { roundId, studentId, asOf: THURSDAY };
  const make = () => provenDocument(db, 'conference-prep-support-addendum', params);
  expect(make).toThrow('Support detail is off for this child. Tick it on the prep sheet first');
  savePrep(db, { roundId, studentId, includeSupportDetail: true });
  expect(linesOf(<ConferencePrepSupportAddendum {...make()} />)).toContain(
    'No accommodations are in force on this date.',
  );
  addAccommodation(db, { studentId, category: 'seating', detail: 'Near the board', from: THURSDAY });
  expect(linesOf(<ConferencePrepSupportAddendum {...make()} />)).toContain('seating — Near the board');
});

it('says which child is meant where two go by one name, without a last name where none may stand', () => {
  const { db, yearId, periodId, roundId, sectionId, book, studentIds } = testConferences();
  const [ana, benny, chloe, dev] = studentIds;
  updateStudent(db, chloe, { first_name: 'Ana', last_name: 'Alvarez' });
  updateStudent(db, dev, { first_name: 'Benny' });
  const other = createSection(db, { yearId, name: 'Room 14', gradeLevel: '4', isHomeroom: true });
  db.prepare('UPDATE enrollment SET section_id = ? WHERE student_id = ?').run(other.id, dev);
  for (const [index, studentId] of [ana, benny, chloe, dev].entries())
    book(`16:${15 * index || '00'}`, { studentId });
  const schedule = provenDocument(db, 'conference-day-schedule', { roundId, sectionId, asOf: THURSDAY });
  const children = linesOf(<ConferenceDaySchedule {...schedule} />).map((line) => line.split('|')[1]);
  expect(children.slice(4).sort()).toEqual([
    ...['Ana · number 1 on the list of Room 12', 'Ana · number 2 on the list of Room 12'],
    ...['Benny · Room 12', 'Benny · Room 14'],
  ]);

  savePrep(db, { roundId, studentId: dev, includeSupportDetail: true });
  const support = provenDocument(db, 'conference-prep-support-addendum', { roundId, studentId: dev });
  expect(linesOf(<ConferencePrepSupportAddendum {...support} />)[1]).toMatch(/^Room 14 · In force/);
  const sheetOf = (studentId: string) =>
    provenDocument(db, 'conference-prep', { roundId, studentId, yearId, gradingPeriodId: periodId });
  expect([ana, chloe].map((id) => sheetOf(id).payload['ID-LN']).sort()).toEqual([
    ...['Ana Alvarez (1)', 'Ana Alvarez (2)'],
  ]);
});

it('tells a family when to come', () => {
  const { db, adult, book, studentIds } = testConferences();
  const slip = (appointmentId: string) =>
    linesOf(<ConferenceSlip {...provenDocument(db, 'conference-slip', { appointmentId })} />).slice(2);
  const { id } = book('15:30', { recipientIds: [adult('Wei', 2), adult('Rosa')], location: 'Room 12' });
  updateAppointment(db, id, { interpreterState: 'requested' });
  expect(slip(id)).toEqual([
    'Rosa &amp; Wei',
    'A conference about Ana · Ana Alvarez',
    'When|2026-11-12 · 15:30–15:45|',
    'How|in person|',
    'Where|Room 12|',
    'Interpreter|language to confirm — requested|',
  ]);
  expect(slip(book(undefined, { studentId: studentIds[1] }).id)).toEqual([
    ...['Family', 'A conference about Benny · Benjamin Brooks'],
    ...['When|not yet scheduled|', 'How|in person|'],
  ]);
});

it('lists a day for the teacher, and for the corridor only its times', () => {
  const { db, roundId, sectionId, book, adult, studentIds } = testConferences();
  const [, benny, chloe] = studentIds;
  const cancelled = book('15:30', { studentId: chloe });
  closeAppointment(db, { appointmentId: cancelled.id, status: 'cancelled' });
  book('16:00', { studentId: benny });
  const { id } = book('15:45', { recipientIds: [adult('Rosa')], modality: 'phone' });
  updateAppointment(db, id, { interpreterState: 'confirmed', interpreterLanguage: 'Spanish' });
  const params = { roundId, sectionId, asOf: THURSDAY };
  const schedule = provenDocument(db, 'conference-day-schedule', params);
  expect(linesOf(<ConferenceDaySchedule {...schedule} />).slice(3)).toEqual([
    'Time|Student|With|How|Notes|',
    '15:45–16:00|Ana|Rosa|by phone|interpreter confirmed (Spanish)|',
    '16:00–16:15|Benny||in person||',
  ]);
  const door = provenDocument(db, 'conference-signup', params);
  expect(JSON.stringify(door)).not.toMatch(/Ana|Benny|Rosa/);
  const lines = linesOf(<ConferenceSignup {...door} />);
  expect(lines.slice(2, 6)).toEqual([THURSDAY, 'Time|Name|Phone|', '15:30–15:45|||', '15:45–16:00|||']);
  expect(lines).toHaveLength(14);
});
