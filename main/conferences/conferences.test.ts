/*
 * Tests the conference functions together on a real database: rounds, bookings, closing, printed
 * slips and prep notes. Before each test testConferences() supplies a new `room`, and the small
 * helpers below read it when they are called, so they work only inside a test. Most tests book an
 * appointment, change it through the public functions and then look at what the lists, the grid or
 * the contact log say. The slip tests also set the shared `state.db`, because documents are built
 * without a database argument.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { createSection } from '../db/year';
import { listContactEntries } from '../family/contacts';
import { addStudent } from '../roster/enrollment';
import { mergeStudents } from '../roster/merge';
import { updateStudent } from '../roster/records';
import { restoreStudent, voidStudent } from '../roster/removal';
import { state } from '../state';
import {
  interpreterSuggestion,
  listAppointments,
  requireAppointment,
  scheduleAppointment,
  setRecipients,
  updateAppointment,
} from './appointments';
import { closeAppointment, voidAppointment } from './closing';
import { conferencesDocuments } from './papers';
import { getPrep, savePrep } from './prep';
import { prepData } from './prep-pages';
import { addBreak, addWindow, createRound, listRounds, removeWindow } from './rounds';
import { dayRoster, roundGrid, unscheduledStudents } from './schedule';
import { THURSDAY, testConferences } from './testing';

let room: ReturnType<typeof testConferences>;
/**
 * To the compiler an element of an array may be missing, which is why later calls write `ana ??
 * ''`.
 */
let [ana, benny, chloe]: string[] = [];

beforeEach(() => {
  room = testConferences();
  [ana, benny, chloe] = room.studentIds;
});

/**
 * A null `start` makes the date null too, so `moved(id, null)` takes the time away. `more` is for
 * `confirmed`.
 */
const moved = (appointmentId: string, start: string | null, more = {}) =>
  scheduleAppointment(room.db, { appointmentId, date: start && THURSDAY, start, ...more });
const close = (appointmentId: string, status: Parameters<typeof closeAppointment>[1]['status'], more = {}) =>
  closeAppointment(room.db, { appointmentId, status, ...more });
const notBooked = () =>
  unscheduledStudents(room.db, room.roundId, room.sectionId).map(({ goesBy }) => goesBy);

it('refuses a round or an evening that cannot be', () => {
  const { db, yearId, roundId } = room;
  const round = { yearId, name: ' ', fromDate: THURSDAY, toDate: THURSDAY, slotMinutes: 15 };
  expect(() => createRound(db, round)).toThrow('A round needs a name.');
  // The round starts on 2026-11-12, so this end is one day too early. The name is filled in here,
  // or the check before would answer first.
  expect(() => createRound(db, { ...round, name: 'Fall', toDate: '2026-11-11' })).toThrow(
    'A round cannot end before it starts.',
  );
  const add = (start: string, end: string, date = THURSDAY) => addWindow(db, { roundId, date, start, end });
  // The room already has a window from 15:30 to 18:00. One shared minute is refused, while the
  // window that starts at exactly 18:00 is accepted below.
  expect(() => add('17:59', '19:00')).toThrow('That overlaps the 15:30–18:00 window already on 2026-11-12.');
  expect(() => add('18:00', '19:00', '2026-11-14')).toThrow("2026-11-14 is outside this round's dates.");
  add('18:00', '19:00');
  // A label of spaces is stored as null.
  const { breaks } = addBreak(db, { roundId, date: THURSDAY, start: '16:30', end: '16:45', label: ' ' });
  expect(breaks).toMatchObject([{ start: '16:30', label: null }]);
  expect(listRounds(db, yearId)).toMatchObject([{ name: 'Fall 2026', windows: [{}, {}] }]);
});

describe('a booking', () => {
  it('stands alone at its time, until it is cancelled or removed', () => {
    // Without a `studentId` the booking is for Ana. The slot length of 15 minutes gives the end,
    // 15:45.
    const first = room.book('15:30');
    expect(first).toMatchObject({
      startsAt: '2026-11-12T15:30:00',
      endsAt: '2026-11-12T15:45:00',
      status: 'scheduled',
      studentName: 'Ana Alvarez',
    });
    const taken =
      "15:30 on 2026-11-12 already holds Ana's conference. Move that one first, or choose another slot.";
    const second = room.book('15:45', { studentId: benny });
    expect(() => room.book('15:30', { studentId: benny })).toThrow(taken);
    expect(() => moved(second.id, '15:30')).toThrow(taken);
    // An appointment does not collide with itself when it is moved to the time it already has.
    expect(moved(first.id, '15:30').startsAt).toBe('2026-11-12T15:30:00');
    // A no-show still occupies its slot. Only cancelling or voiding gives the time away.
    close(first.id, 'no-show');
    expect(() => moved(second.id, '15:30')).toThrow(taken);

    close(first.id, 'cancelled');
    moved(second.id, '15:30');
    expect(roundGrid(room.db, room.roundId).slots[0]?.appointment?.id).toBe(second.id);
    // Ana's time was given to Benny, so her conference cannot have been held then.
    expect(() => close(first.id, 'held')).toThrow("15:30 on 2026-11-12 already holds Benny's conference.");
    // With Benny's appointment voided 15:30 is free again, so the cancelled one can be closed as
    // held after all.
    voidAppointment(room.db, second.id, 'Moved away');
    expect(close(first.id, 'held').appointment.status).toBe('held');
  });

  it('of a child who has left makes room, and is beside the grid when they come back to a time that is taken', () => {
    const { db, roundId, yearId, sectionId } = room;
    const [first, met] = [room.book('15:30'), room.book('15:45')];
    close(met.id, 'held');
    // Removing the child hides the scheduled appointment but not the held one, which stays in the
    // list as something that happened.
    voidStudent(db, ana ?? '', 'moved');
    expect(listAppointments(db, roundId)).toMatchObject([{ id: met.id }]);
    const second = room.book('15:30', { studentId: benny });
    restoreStudent(db, { studentId: ana ?? '', sectionId, yearId, reason: 'back' });
    const { slots, offGrid } = roundGrid(db, roundId);
    // Two appointments now share 15:30. One gets the slot and the other goes beside the grid. The
    // ids are sorted because the test does not fix which is which.
    expect([slots[0]?.appointment, ...offGrid].map((each) => each?.id).sort()).toEqual(
      [first.id, second.id].sort(),
    );
  });

  it('ends before midnight', () => {
    // 23:45 plus 15 minutes would be midnight, which is the next day. 23:44 ends at 23:59 and
    // passes.
    expect(() => room.book('23:45')).toThrow('A conference has to end before midnight.');
    expect(room.book('23:44').endsAt).toBe('2026-11-12T23:59:00');
  });

  it('can be taken back, and then still counts as the appointment of its child', () => {
    const { id } = room.book('15:30');
    expect(moved(id, null)).toMatchObject({ startsAt: null, endsAt: null, status: 'unscheduled' });
    // Ana is missing here although she has no time, because her unscheduled appointment still
    // exists.
    expect(notBooked()).toEqual(['Benny', 'Chloe', 'Dev']);
    expect(() => close(id, 'held')).toThrow('A conference has to have a time before it can be held.');
    expect(moved(id, '16:00').status).toBe('scheduled');
    close(id, 'no-show');
    expect(() => moved(id, null)).toThrow('A conference that has already happened keeps its time.');
    // A new time does not turn a no-show back into `scheduled`, as it did for the unscheduled
    // appointment above.
    expect(moved(id, '16:15').status).toBe('no-show');
    close(id, 'cancelled');
    expect(notBooked()).toEqual(['Ana', 'Benny', 'Chloe', 'Dev']);
  });

  it('stays at its time when the evening around it goes', () => {
    const { id } = room.book('15:30');
    const [round] = listRounds(room.db, room.yearId);
    // This was the only window, so no slots are left, and the appointment must still show up
    // beside the grid.
    removeWindow(room.db, round?.windows[0]?.id ?? '');
    expect(roundGrid(room.db, room.roundId)).toMatchObject({ slots: [], offGrid: [{ id }] });
  });

  it('of one evening, in the order of the evening, each child once', () => {
    // Benny is booked twice and out of order. The roster keeps his earlier time, 15:30, and leaves
    // out Chloe, who has no time. The full list has both of his and puts her last.
    room.book('16:00', { studentId: benny });
    room.book('15:45');
    room.book('15:30', { studentId: benny });
    room.book(undefined, { studentId: chloe });
    expect(dayRoster(room.db, room.roundId, THURSDAY)).toEqual([
      { studentId: benny, goesBy: 'Benny Brooks', startsAt: '2026-11-12T15:30:00' },
      { studentId: ana, goesBy: 'Ana Alvarez', startsAt: '2026-11-12T15:45:00' },
    ]);
    expect(listAppointments(room.db, room.roundId).map(({ studentName }) => studentName)).toEqual([
      ...['Benny Brooks', 'Ana Alvarez', 'Benny Brooks', 'Chloe Chen'],
    ]);
  });
});

it('says which of two with one full name has no time yet, and which one has it', () => {
  updateStudent(room.db, benny ?? '', { first_name: 'Ana', last_name: 'Alvarez', preferred_name: null });
  const names = unscheduledStudents(room.db, room.roundId, room.sectionId).map(({ name }) => name);
  expect(names).toEqual(['Ana Alvarez (1)', 'Ana Alvarez (2)', 'Chloe Chen', 'Dev Desai']);
  const { studentName } = room.book('15:30');
  // The child without a time is still listed with a number, such as "(2)", although the list now has only one Ana Alvarez.
  expect(unscheduledStudents(room.db, room.roundId, room.sectionId)[0]?.name).toBe(
    names.find((name) => name.startsWith('Ana') && name !== studentName),
  );
  // The refusal earlier said just "Ana's". Here two children share that name, so the message needs
  // the full name with its number.
  expect(() => room.book('15:30', { studentId: chloe })).toThrow(
    `already holds ${studentName}'s conference.`,
  );
});

it('keeps the language of an interpreter only while one is wanted, and suggests it', () => {
  const { db, adult, book } = room;
  // Rosa's language is blank and is passed over, so the suggestion is Wei's, trimmed. The adults
  // are given as Wei, Rosa but come back as Rosa, Wei.
  const { id } = book('15:30', { recipientIds: [adult('Wei', 2, ' Mandarin '), adult('Rosa', 1, ' ')] });
  expect(interpreterSuggestion(db, id)).toBe('Mandarin');
  const change = (changes: Parameters<typeof updateAppointment>[2]) => updateAppointment(db, id, changes);
  change({ interpreterState: 'requested', interpreterLanguage: 'Mandarin', location: ' Room 12 ' });
  expect(change({ interpreterState: 'confirmed' })).toMatchObject({
    interpreterLanguage: 'Mandarin',
    interpreterNeeded: true,
    location: 'Room 12',
  });
  // Ending the request clears the language but leaves the location alone.
  expect(change({ interpreterState: 'none' })).toMatchObject({
    interpreterLanguage: null,
    location: 'Room 12',
  });
  // One unknown id refuses the whole change, and the earlier recipients stay.
  expect(() => setRecipients(db, id, ['nobody'])).toThrow('That adult is not on file.');
  expect(requireAppointment(db, id).recipients.map(({ name }) => name)).toEqual(['Rosa', 'Wei']);
});

describe('a held conference', () => {
  it.each([
    [[], 'the family'],
    [['Rosa', 'Wei'], 'Rosa and Wei'],
    [['Rosa', 'Wei', 'Bo'], 'Rosa, Wei and Bo'],
  ])('is filed once as contact with %s', (names, who) => {
    const recipientIds = names.map((name, place) => room.adult(name, place + 1));
    const { id } = room.book('15:30', { recipientIds, modality: 'phone' });
    // A note of spaces counts as none, so the summary is generated from the date, the modality and
    // the recipients.
    const { appointment, contactEntryIds } = close(id, 'held', { outcomeNote: '  ' });
    expect(appointment).toMatchObject({ outcomeNote: null, contactEntryId: contactEntryIds[0] });
    expect(listContactEntries(room.db, ana ?? '')).toMatchObject([
      {
        ...{ method: 'call', direction: 'out', tone: 'neutral', topics: ['conference'] },
        occurredAt: '2026-11-12T15:30:00',
        summary: `Conference held 2026-11-12, by phone, with ${who}.`,
        recipients: names.map((name) => ({ name })),
      },
    ]);
    // Closing again as a no-show files nothing but keeps the link to the first entry. That link is
    // what refuses the second `held` below.
    expect(close(id, 'no-show').contactEntryIds).toEqual([]);
    expect(() => close(id, 'held')).toThrow('That conference has already been closed and filed.');
    expect(listContactEntries(room.db, ana ?? '')).toHaveLength(1);
  });
});

describe('a slip that went home', () => {
  // Builds the expected refusal. No recipients gives "Somebody is", one gives "Rosa is", two give
  // "Rosa and Wei are".
  const told = (recipients: string[], what: string, changes: string) =>
    `${recipients.join(' and ') || 'Somebody'} ${recipients.length > 1 ? 'are' : 'is'} holding a slip that says ${what}. This changes ${changes}, and nothing in this app reaches them — they will turn up on the slip unless somebody tells them.`;
  /** Builds the slip, as for the print dialog. The returned function records that it was printed. */
  const make = (appointmentId: string) => {
    state.db = room.db;
    return conferencesDocuments['conference-slip']({ appointmentId }).whenPrinted;
  };
  const print = (id: string) => make(id)();

  it('is asked about before it becomes untrue', () => {
    const { db, adult } = room;
    const [rosa, wei] = [adult('Rosa'), adult('Wei', 2)];
    const { id } = room.book('15:45', { location: 'Room 12', recipientIds: [rosa] });
    // No slip is printed yet, so this move needs no confirmation.
    moved(id, '15:30');
    print(id);
    const says = '15:30 on Thursday 2026-11-12, in Room 12';
    expect(() => moved(id, '16:15')).toThrow(told(['Rosa'], says, 'the time'));
    expect(() => moved(id, null)).toThrow(told(['Rosa'], says, 'the conference no longer has a time'));
    expect(() => updateAppointment(db, id, { location: 'Library', modality: 'phone' })).toThrow(
      told(['Rosa'], says, 'where it happens and whether it is in person'),
    );
    expect(() => setRecipients(db, id, [rosa, wei])).toThrow(told(['Rosa'], says, 'who it was addressed to'));
    // The refused changes left nothing behind, neither the location nor the second recipient.
    expect(requireAppointment(db, id)).toMatchObject({ location: 'Room 12', recipients: [{ name: 'Rosa' }] });
    // Passes unconfirmed: the location is the same once trimmed, and the interpreter's state does
    // not make the slip untrue.
    updateAppointment(db, id, { location: 'Room 12  ', interpreterState: 'requested' });

    moved(id, '16:15', { confirmed: true });
    setRecipients(db, id, [rosa, wei], { confirmed: true });
    // The slip is built at 16:15, but the printing is recorded only after the move to 17:00. What
    // counts is what the paper says, so the refusal below names 16:15.
    const onPaper = make(id);
    moved(id, '17:00', { confirmed: true });
    onPaper();
    expect(() => moved(id, '15:30')).toThrow(
      told(['Rosa', 'Wei'], '16:15 on Thursday 2026-11-12, in Room 12', 'the time'),
    );
    // Going back to 16:15 makes the paper true again, so nobody has to confirm it.
    moved(id, '16:15');
  });

  it('may name nobody and no time', () => {
    const { id } = room.book();
    print(id);
    expect(() => moved(id, '15:30')).toThrow(told([], 'a slip with no time on it', 'the time'));
    // A blank location equals the missing one on the slip, so nothing changes for its holder.
    updateAppointment(room.db, id, { location: '  ' });
  });
});

it('heads the prep sheet of a child with their own class, whichever is on the screen', () => {
  const { db, yearId, periodId: gradingPeriodId, sectionId } = room;
  const other = createSection(db, { yearId, name: 'Room 14', gradeLevel: '4' });
  const emma = { first_name: 'Emma', yearId, sectionId: other.id, joinDate: '2026-09-01' };
  // `sectionId` is Room 12 for both children, yet Emma's sheet has to say Room 14.
  const headOf = (studentId = '') =>
    prepData(db, { roundId: room.roundId, studentId, yearId, gradingPeriodId, sectionId }).params.sectionName;
  expect([headOf(ana), headOf(addStudent(db, emma).id)]).toEqual(['Room 12', 'Room 14']);
});

it('keeps what was prepared for a child through a correction and a merge', () => {
  const { db, roundId } = room;
  const of = (studentId = '') => getPrep(db, roundId, studentId);
  expect(of(benny)).toMatchObject({ strengths: '', discussionPoints: '', includeSupportDetail: false });
  savePrep(db, { roundId, studentId: benny ?? '', strengths: ' Reads well\n', includeSupportDetail: true });
  // Gives only the goals. The strengths saved before must survive, including their spaces and line
  // break.
  savePrep(db, { roundId, studentId: benny ?? '', goals: 'Fractions' });
  mergeStudents(db, { survivorId: ana ?? '', mergedId: benny ?? '' });
  // Asking by the merged child's id has to lead to the survivor's notes.
  for (const id of [ana, benny])
    expect(of(id)).toMatchObject({
      ...{ studentId: ana, strengths: ' Reads well\n', goals: 'Fractions', includeSupportDetail: true },
    });
});
