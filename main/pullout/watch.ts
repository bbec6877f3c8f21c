import { type DocumentWatch, ofStudents, type WatchedRows, watching } from '../print';
import { SCHOOL_DAYS } from '../schedule';

const groupsOf = (students: string) =>
  `(SELECT group_id FROM service_group_member WHERE ${ofStudents(students)})`;

/** Days and exceptions belong to a child's own service or to a group. */
const ofTheirSessions = (table: string): WatchedRows => ({
  table,
  where: (students) =>
    `service_id IN (SELECT id FROM service WHERE ${ofStudents(students)}) OR group_id IN ${groupsOf(students)}`,
  changedAt: null,
  live: 'TRUE',
});

const SERVICES: WatchedRows[] = [{ table: 'service', where: ofStudents }];
const SESSION_TIMES = [ofTheirSessions('service_weekday'), ofTheirSessions('service_cycle_day')];
// By their time as well: one taken back and another one added leaves the count as it was.
const CANCELLATIONS: WatchedRows = { ...ofTheirSessions('service_exception'), changedAt: 'updated_at' };
const GROUPS: WatchedRows[] = [
  { table: 'service_group', where: (students) => `id IN ${groupsOf(students)}`, live: 'FALSE' },
  // By its last change, not its creation: a membership that was ended is still there, and still counted.
  { table: 'service_group_member', where: ofStudents, live: 'TRUE' },
];

/** Everything that decides when a child is out of the room. */
export const PULLOUTS: WatchedRows[] = [...SERVICES, ...SESSION_TIMES, CANCELLATIONS, ...GROUPS];

/** What both pull-out schedules of a class are printed from. */
const PULLOUT_INPUTS = watching({
  services: SERVICES,
  // A snow day moves every later day of a rotation. No day is named: it would be read as the session's.
  'session times': [...SESSION_TIMES, ...SCHOOL_DAYS.map((rows) => ({ ...rows, undated: true as const }))],
  cancellations: [{ ...CANCELLATIONS, undated: true }],
  groups: GROUPS,
  roster: [
    { table: 'student', where: (students) => `id IN ${students}` },
    { table: 'enrollment', where: ofStudents },
  ],
});

const pulloutWatch = (document: string, label: string): DocumentWatch => ({
  document,
  label,
  lead: `The ${label} you printed is out of date`,
  ...PULLOUT_INPUTS,
});

export const PULLOUT_TEACHER_WATCH = pulloutWatch('pullout-teacher', 'pull-out schedule');
export const PULLOUT_SUB_WATCH = pulloutWatch('pullout-sub', 'pull-out schedule for the substitute');
