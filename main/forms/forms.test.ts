/*
 * Runs the forms functions against a test database with a class of four children, and checks who
 * owes a form, how marks change that, and which forms are refused. The tests send a form through
 * `send`, change marks, enrollments or the form, and read the result back through the roster and
 * the lists. Days are passed in as fixed dates, so whether a form is overdue does not depend on
 * the clock.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { FormStatus } from '#shared/forms/kinds';
import type { Payload } from '#shared/ipc/contract';
import type { Db } from '../db/sql';
import { type Classroom, classroom, insertRow, testDatabase } from '../db/testing';
import { closeYear } from '../db/year';
import { mergeStudents } from '../roster/merge';
import { formRoster, listForms, outstandingFor, overdueCount, owedBy } from './lists';
import { markAllReturned, setStatus } from './marks';
import { createForm, readForm, updateForm, voidForm } from './records';

const DUE = '2026-10-16';
/**
 * The first day on which a form due on `DUE` counts as overdue.
 */
const NEXT_DAY = '2026-10-17';

let db: Db;
let room: Classroom;
let ana: string;
let benny: string;
let chloe: string;
let dev: string;

beforeEach(() => {
  db = testDatabase();
  room = classroom(db);
  // Relies on the order of `studentIds`, because the tests compare these ids with names such as
  // Ana and Benny.
  [ana, benny, chloe, dev] = room.studentIds;
});

/**
 * The defaults hold a padded title and the same class twice on purpose: neither may show in the
 * results, for example as a child listed twice. Fields in `more` replace the defaults.
 */
const send = (more: Partial<Payload<'forms:create'>> = {}) =>
  createForm(db, {
    ...{ yearId: room.yearId, title: ' Zoo trip ', sentDate: '2026-10-02', dueDate: DUE },
    ...{ sectionIds: [room.sectionId, room.sectionId], ...more },
  });
const marks = (formId: string, asOf?: string) =>
  formRoster(db, formId, asOf).map(({ goesBy, status }) => [goesBy, status]);
const listed = (day = NEXT_DAY) => listForms(db, room.yearId, day);
const owed = (studentId: string) => owedBy(db, studentId, room.yearId, NEXT_DAY).map(({ title }) => title);

describe('who has to return it', () => {
  it('is whoever is in its classes on the day it is due, once', () => {
    // Ana leaves on the due date itself and still owes the form, because the last day counts.
    // Benny leaves one day before it and Chloe joins one day after it, so neither is on the list.
    const dates = db.prepare('UPDATE enrollment SET join_date = ?, leave_date = ? WHERE student_id = ?');
    dates.run('2026-09-01', DUE, ana);
    dates.run('2026-09-01', '2026-10-15', benny);
    dates.run(NEXT_DAY, null, chloe);
    const year = { year_id: room.yearId };
    // Dev is now in both classes that get the form, yet must appear only once.
    const club = insertRow(db, 'section', { ...year, name: 'Club', grade_level: '4' });
    insertRow(db, 'enrollment', { ...year, student_id: dev, section_id: club, join_date: '2026-09-01' });
    const { id, sectionIds } = send({ sectionIds: [room.sectionId, club] });

    // The ids come back sorted, not in the order in which they were given.
    expect(sectionIds).toEqual([room.sectionId, club].toSorted());
    expect(marks(id).map(([name]) => name)).toEqual(['Ana', 'Dev']);
    // On 30 September Benny was still enrolled, so `asOf` brings him back. Chloe had not joined by
    // then either.
    expect(marks(id, '2026-09-30').map(([name]) => name)).toEqual(['Ana', 'Benny', 'Dev']);
    expect([ana, benny, chloe, dev].map((child) => owed(child).length)).toEqual([1, 0, 0, 1]);
    expect(listForms(db, room.yearId, DUE, club)).toHaveLength(1);
    expect(listForms(db, room.yearId, DUE, 'another class')).toEqual([]);

    // The mark is stored although this throws. So it is there once Chloe’s enrollment dates are corrected.
    expect(() => setStatus(db, id, chloe, 'excused')).toThrow(
      'That child is not on this form’s class list for the dates it covers.',
    );
    dates.run('2026-09-01', null, chloe);
    expect(marks(id)).toContainEqual(['Chloe', 'excused']);
  });

  it('follows a child whose two records become one', () => {
    const { id } = send();
    insertRow(db, 'form_status', { form_id: id, student_id: benny, status: 'returned', changed_at: DUE });
    mergeStudents(db, { survivorId: ana, mergedId: benny });
    expect(marks(id)).toEqual([
      ['Ana', 'returned'],
      ['Chloe', 'outstanding'],
      ['Dev', 'outstanding'],
    ]);
    // An older database can still have the mark under the merged record.
    db.prepare('UPDATE form_status SET student_id = ?').run(benny);
    // Ana has no mark of her own now, so the roster has to find this one through her alias.
    expect(marks(id)[0]).toEqual(['Ana', 'returned']);
    // The mark is written under Ana although Benny's id is given. Her own mark goes before the one
    // left under the alias, so the old “returned” no longer shows.
    expect(setStatus(db, id, benny, 'outstanding')).toMatchObject({ studentId: ana, status: 'outstanding' });
    expect(owed(benny)).toEqual(['Zoo trip']);
  });
});

describe('marking', () => {
  it('stamps each change, and marks the rest of the class at once', () => {
    const { id } = send();
    const at = (time: string) => `2026-10-05T${time}:00`;
    const mark = (child: string, status: FormStatus, time: string) =>
      setStatus(db, id, child, status, at(time));
    // Without a stored mark there is no time of change, only the default status.
    expect(formRoster(db, id)[0]?.changedAt).toBeNull();
    mark(ana, 'returned', '08:00');
    // Setting the same status again still moves the time.
    expect(mark(ana, 'returned', '08:10').changedAt).toBe(at('08:10'));
    mark(benny, 'excused', '08:20');
    // Benny is excused and does not count, so one of three children has returned it: 33 percent.
    expect(listed()[0]).toMatchObject({
      overdue: true,
      completion: { returned: 1, applicable: 3, percent: 33 },
    });
    expect(outstandingFor(db, id).map(({ lastName }) => lastName)).toEqual(['Chen', 'Desai']);

    // Only Chloe and Dev still owe it. Ana keeps her earlier time and Benny stays excused, as the
    // roster below shows.
    expect(markAllReturned(db, id, at('15:00'))).toBe(2);
    expect(markAllReturned(db, id)).toBe(0);
    expect(formRoster(db, id).map(({ status, changedAt }) => [status, changedAt])).toEqual([
      ['returned', at('08:10')],
      ['excused', at('08:20')],
      ['returned', at('15:00')],
      ['returned', at('15:00')],
    ]);
  });
});

it('counts a form as overdue from the day after, while somebody owes it, and lists those first', () => {
  const trip = send();
  send({ title: 'Photo consent', sentDate: DUE, dueDate: '2026-10-30' });
  send({ title: 'Book club', sentDate: DUE, dueDate: '2026-10-30' });
  send({ title: 'Early one', dueDate: '2026-10-03' });
  const titles = () => listed().map(({ title, overdue }) => (overdue ? `! ${title}` : title));
  // Overdue forms come first, then the earlier due date. The last two are due on the same day and
  // were sent in the opposite order, so the title decides.
  expect(titles()).toEqual(['! Early one', '! Zoo trip', 'Book club', 'Photo consent']);
  expect(owed(ana)).toEqual(['Early one', 'Zoo trip', 'Book club', 'Photo consent']);
  // On the due date only “Early one” is late; the trip joins it a day later.
  expect([DUE, NEXT_DAY].map((day) => overdueCount(db, room.yearId, day))).toEqual([1, 2]);

  for (const child of room.studentIds) setStatus(db, trip.id, child, 'n/a');
  // Nobody owes the trip any more, so it loses its overdue flag although its date has passed. With
  // no child left to count, completion is 100 percent rather than a division by zero.
  expect(titles()).toEqual(['! Early one', 'Zoo trip', 'Book club', 'Photo consent']);
  expect(listed()[1]?.completion).toMatchObject({ applicable: 0, notApplicable: 4, percent: 100 });
  expect(overdueCount(db, room.yearId, NEXT_DAY)).toBe(1);
});

describe('a form', () => {
  it.each([
    [{ title: ' \n ' }, 'A form needs a title.'],
    [{ sentDate: NEXT_DAY }, 'A form cannot be due before it goes home.'],
    [{ sectionIds: [] }, 'A form has to go to at least one class.'],
    [{ collectsMoney: true, amountCents: -1 }, 'A form that collects money needs an amount.'],
    [{ amountCents: 0 }, 'An amount belongs to a form that collects money.'],
  ])('is refused with %j', (draft, sentence) => {
    expect(() => send(draft)).toThrow(sentence);
    // A refused draft must leave nothing behind in the list.
    expect(listed()).toEqual([]);
  });

  it('is corrected field by field; without money it has no amount', () => {
    // Due on the day it is sent is allowed. Collecting money without naming an amount stores 0.
    const { id } = send({ sentDate: DUE, collectsMoney: true, note: ' Ask Ms. Lee ' });
    expect(readForm(db, id)).toMatchObject({ title: 'Zoo trip', amountCents: 0, note: 'Ask Ms. Lee' });
    const change = (changes: Omit<Payload<'forms:update'>, 'formId'>) =>
      updateForm(db, { formId: id, ...changes });
    expect(change({ amountCents: 450, title: ' Farm ' })).toMatchObject({ amountCents: 450, title: 'Farm' });
    // Fields left out of a change keep their stored values.
    expect(change({ needsSignature: true })).toMatchObject({ amountCents: 450, note: 'Ask Ms. Lee' });
    // Once the form stops collecting money, the 5 is dropped rather than refused, unlike when a
    // form is created. A blank note becomes null.
    expect(change({ collectsMoney: false, amountCents: 5, note: ' ' })).toMatchObject({
      ...{ amountCents: null, note: null, needsSignature: true },
    });
    expect(() => change({ title: ' ' })).toThrow('A form needs a title.');
    // Only the due date is given, so it has to be compared with the stored sent date, 16 October.
    expect(() => change({ dueDate: '2026-10-01' })).toThrow('A form cannot be due before it goes home.');
  });

  it('is gone from everywhere once it is removed, and can still be removed from a closed year', () => {
    const { id } = send();
    closeYear(db, room.yearId);
    for (const write of [send, () => setStatus(db, id, ana, 'returned'), () => markAllReturned(db, id)])
      expect(write).toThrow(/closed/);
    // Correcting a form still works in a closed year, unlike sending or marking one.
    updateForm(db, { formId: id, title: 'Farm' });
    expect(() => voidForm(db, id, ' ')).toThrow('Voiding a form needs a reason.');
    voidForm(db, id, 'Cancelled');
    expect([listed(), owed(ana), overdueCount(db, room.yearId, NEXT_DAY)]).toEqual([[], [], 0]);
    for (const use of [
      () => formRoster(db, id),
      () => voidForm(db, id, 'again'),
      () => updateForm(db, { formId: id }),
    ])
      expect(use).toThrow('That form no longer exists.');
  });
});
