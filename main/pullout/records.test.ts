import { beforeEach, expect, it } from 'vitest';
import { insertRow } from '../db/testing';
import { closeYear } from '../db/year';
import { addStudent } from '../roster/enrollment';
import { mergeStudents } from '../roster/merge';
import { restoreStudent, voidStudent } from '../roster/removal';
import { rotation } from '../schedule/testing';
import { addException, removeException } from './exceptions';
import { addMember, endMembership, removeMembership } from './members';
import { occurrencesIn, schedulesFor, schedulesForStudent } from './schedules';
import { endService, updateGroup, updateService, voidGroup, voidService } from './services';
import { TUESDAY, testPullouts, WEEK } from './testing';

let room: ReturnType<typeof testPullouts>;
let db: typeof room.db;
let ana: string;
let benny: string;

beforeEach(() => {
  room = testPullouts();
  db = room.db;
  [ana, benny] = room.studentIds;
});

const schedules = () => schedulesFor(db, room.yearId);
const heldOn = (from: string = WEEK[0], to: string = WEEK[1]) =>
  occurrencesIn(db, room.yearId, from, to).map(({ date }) => date);
const except = (exception: Parameters<typeof addException>[2]) => addException(db, room.yearId, exception);

it('changes what is named and nothing else, and the days as a whole', () => {
  rotation(db, room.yearId);
  const id = room.service(ana, { cycleDayIds: ['C', 'A'], provider: ' Ms. Ortiz ', location: 'Room 4' });
  updateService(db, id, { start: '09:45', end: null, location: null });
  expect(schedules()).toMatchObject([
    { start: '09:45', end: '10:30', provider: 'Ms. Ortiz', location: null, cycleDayIds: ['A', 'C'] },
  ]);
  updateService(db, id, { weekdays: [3, 1, 3] });
  expect(schedules()).toMatchObject([{ recurrence: 'weekly', weekdays: [1, 3], cycleDayIds: [] }]);
});

it('follows a rotation over a holiday', () => {
  rotation(db, room.yearId);
  insertRow(db, 'calendar_day', { year_id: room.yearId, day_date: '2026-09-07', kind: 'holiday' });
  room.service(ana, { cycleDayIds: ['B'] });
  expect(heldOn('2026-09-01', '2026-09-11')).toEqual(['2026-09-02', '2026-09-08', '2026-09-11']);
});

it('holds an ended service on its last day, and a removed one never', () => {
  endService(db, room.service(ana), TUESDAY);
  voidService(db, room.service(benny), 'Entered twice');
  voidGroup(db, room.group('Readers', [benny]), 'Never met');
  expect(heldOn(TUESDAY, '2026-10-31')).toEqual([TUESDAY]);
  expect(schedules()).toMatchObject([{ members: [{ goesBy: 'Ana' }] }]);
});

it('moves a group for everybody in it', () => {
  updateGroup(db, room.group('Readers', [ana, benny]), { name: ' Owls ', weekdays: [4] });
  expect(occurrencesIn(db, room.yearId, ...WEEK)).toMatchObject([
    { name: 'Owls', date: '2026-10-08', studentIds: [ana, benny] },
  ]);
});

it('lets a child leave a group and come back, but not be in it twice', () => {
  const groupId = room.group('Readers', []);
  const join = (from: string) => addMember(db, { groupId, studentId: ana, from });
  const first = join('2026-09-01');
  expect(() => join('2027-01-04')).toThrow('That child is already in this group, from 2026-09-01.');
  endMembership(db, first, TUESDAY);
  expect(() => join(TUESDAY)).toThrow(
    'That child is already in this group from 2026-09-01 until 2026-10-07.',
  );
  join('2026-10-20');
  expect(heldOn(TUESDAY, '2026-10-20')).toEqual([TUESDAY, '2026-10-20']);
});

it('ends both places of a child who was in the group under two records', () => {
  const groupId = room.group('Readers', []);
  const places = [
    addMember(db, { groupId, studentId: ana, from: '2026-09-01' }),
    addMember(db, { groupId, studentId: benny, from: '2026-09-08' }),
  ];
  mergeStudents(db, { survivorId: ana, mergedId: benny });
  for (const place of places) endMembership(db, place, TUESDAY);
  expect(heldOn(TUESDAY, '2026-10-13')).toEqual([TUESDAY]);
});

it('names a child with the last name where another one has the same first', () => {
  addStudent(db, { ...room, first_name: 'Ana', last_name: 'Zuniga' });
  const place = addMember(db, { groupId: room.group('Readers', []), studentId: ana, from: '2026-09-01' });
  addMember(db, { groupId: room.group('Owls', []), studentId: benny, from: '2026-09-01' });
  const names = schedulesFor(db, room.yearId).map(({ members }) => members[0]?.goesBy);
  expect(names).toEqual(['Ana Alvarez', 'Benny']);
  expect(() => removeMembership(db, place)).toThrow('Ana Alvarez comes off Readers');
});

it('counts nobody who was removed from the records as out of the room, until they are brought back', () => {
  const reason = 'Moved away';
  room.service(ana);
  room.group('Readers', [ana, benny]);
  const out = () => occurrencesIn(db, room.yearId, ...WEEK).map(({ studentIds }) => studentIds);
  voidStudent(db, ana, reason);
  expect(out()).toEqual([[benny]]);
  restoreStudent(db, { studentId: ana, sectionId: room.sectionId, yearId: room.yearId, reason });
  expect(out()).toEqual([[ana], [ana, benny]]);
});

it('says what removing a place destroys, and does it only when confirmed', () => {
  const place = addMember(db, { groupId: room.group('Readers', []), studentId: benny, from: '2026-09-01' });
  expect(() => removeMembership(db, place)).toThrow(/Benny comes off Readers .* END the membership instead/);
  endMembership(db, place, TUESDAY);
  expect(() => removeMembership(db, place)).toThrow(/the next time either is printed\.$/);
  expect(heldOn()).toEqual([TUESDAY]);
  removeMembership(db, place, { confirmed: true });
  expect(heldOn()).toEqual([]);
  expect(() => removeMembership(db, place)).toThrow('That membership is no longer on file.');
});

it('cancels a session once, and takes that back', () => {
  const cancel = { kind: 'cancel', groupId: room.group('Readers', [ana]), onDate: TUESDAY } as const;
  const id = except(cancel);
  expect(heldOn()).toEqual([]);
  expect(() => except(cancel)).toThrow(
    'Readers does not meet on Tuesday 2026-10-06, so there is nothing to cancel.',
  );
  removeException(db, id);
  expect(heldOn()).toEqual([TUESDAY]);
});

it('cancels a moved session on the day where it is seen', () => {
  const serviceId = room.service(ana);
  except({ kind: 'move', serviceId, onDate: TUESDAY, newDate: '2026-10-08' });
  expect(heldOn()).toEqual(['2026-10-08']);
  except({ kind: 'cancel', serviceId, onDate: '2026-10-08' });
  expect(heldOn()).toEqual([]);
});

it('finds the pull-outs of a child who was entered twice under either record', () => {
  room.service(benny);
  room.group('Readers', [benny]);
  room.service(room.studentIds[2]);
  mergeStudents(db, { survivorId: ana, mergedId: benny });
  for (const id of [ana, benny]) expect(schedulesForStudent(db, room.yearId, id)).toHaveLength(2);
});

it.each<[string, () => unknown]>([
  ['not both', () => room.service(ana, { weekdays: [2], cycleDayIds: ['A'] })],
  ['A service needs at least one day.', () => room.service(ana, { weekdays: [] })],
  [
    'This year has no cycle, so a service cannot run on one.',
    () => room.service(ana, { cycleDayIds: ['A'] }),
  ],
  [
    'That cycle day is not part of this year’s rotation.',
    () => [rotation(db, room.yearId), room.service(ana, { cycleDayIds: ['A', 'of last year'] })],
  ],
  ['A service must end after it starts.', () => room.service(ana, { end: '10:00' })],
  ['A group must end after it starts.', () => updateGroup(db, room.group('Owls', []), { start: '10:30' })],
  ['An "other" service needs a label.', () => room.service(ana, { kind: 'other', label: ' ' })],
  ['A group needs a name.', () => room.group(' ', [])],
  ['That service is not on file.', () => updateService(db, 'gone', {})],
  ['Removing a group needs a reason.', () => voidGroup(db, room.group('Owls', []), ' ')],
  ['school year is closed', () => [closeYear(db, room.yearId), room.service(ana)]],
  [
    'A membership must end after it starts.',
    () => addMember(db, { groupId: room.group('Owls', []), studentId: ana, from: TUESDAY, until: TUESDAY }),
  ],
  [
    'The last day cannot be before the first, which is 2026-09-01.',
    () => endService(db, room.service(ana), '2026-08-31'),
  ],
  [
    'The last day cannot be before the first, which is 2026-09-01.',
    () => updateGroup(db, room.group('Owls', []), { effectiveUntil: '2026-09-01' }),
  ],
  [
    'The last day cannot be before the first, which is 2026-10-06.',
    () =>
      endMembership(
        db,
        addMember(db, { groupId: room.group('Owls', []), studentId: ana, from: TUESDAY }),
        '2026-10-05',
      ),
  ],
  [
    'That child is in this group again from 2026-11-02. The last day has to be before that.',
    () => {
      const place = { groupId: room.group('Owls', []), studentId: ana };
      const first = addMember(db, { ...place, from: '2026-09-01', until: '2026-10-01' });
      addMember(db, { ...place, from: '2026-11-02' });
      endMembership(db, first, '2026-11-01');
      endMembership(db, first, '2026-11-02');
    },
  ],
  [
    'Speech was moved already, from 2026-10-06. Undo that move first, then it can be moved again.',
    () => {
      const move = { kind: 'move', serviceId: room.service(ana) } as const;
      except({ ...move, onDate: TUESDAY, newDate: '2026-10-08' });
      except({ ...move, onDate: '2026-10-08', newDate: '2026-10-09' });
    },
  ],
  [
    'A session can be moved by at most 14 days.',
    () => {
      const move = { kind: 'move', onDate: TUESDAY } as const;
      except({ ...move, serviceId: room.service(ana), newDate: '2026-10-20' });
      except({ ...move, serviceId: room.service(ana), newDate: '2026-10-21' });
    },
  ],
  [
    'An exception belongs to exactly one service or group.',
    () => except({ kind: 'cancel', onDate: TUESDAY }),
  ],
  [
    '2026-10-10 is not a school day, so nothing can be moved to it.',
    () => except({ kind: 'move', serviceId: room.service(ana), onDate: '2026-10-07', newDate: '2026-10-10' }),
  ],
])('refuses: %s', (sentence, attempt) => {
  expect(attempt).toThrow(sentence);
});
