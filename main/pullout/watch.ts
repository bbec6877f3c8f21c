import { type DocumentWatch, ofStudents, type WatchedRows, watching } from '../print';
import { SCHOOL_DAYS } from '../schedule';

const groupsOf = (students: string) =>
  `(SELECT group_id FROM service_group_member WHERE ${ofStudents(students)})`;

/** The rows of these tables belong either to a child's own service or to a group. */
const ofTheirSessions = (table: string): WatchedRows => ({
  table,
  where: (students) =>
    `service_id IN (SELECT id FROM service WHERE ${ofStudents(students)}) OR group_id IN ${groupsOf(students)}`,
  changedAt: null,
  live: 'TRUE',
});

const SERVICES: WatchedRows[] = [{ table: 'service', where: ofStudents }];
const SESSION_TIMES = [ofTheirSessions('service_weekday'), ofTheirSessions('service_cycle_day')];
// Also compares the time of the last change, since the count stays the same if one exception is removed and another one
// added.
const CANCELLATIONS: WatchedRows = { ...ofTheirSessions('service_exception'), changedAt: 'updated_at' };
const GROUPS: WatchedRows[] = [
  { table: 'service_group', where: (students) => `id IN ${groupsOf(students)}`, live: 'FALSE' },
  // An ended membership keeps its row, so the count stays the same. Only `updated_at` shows the change.
  { table: 'service_group_member', where: ofStudents, live: 'TRUE' },
];

/** The pull-out rows that decide when a child is out of the room. */
export const PULLOUTS: WatchedRows[] = [...SERVICES, ...SESSION_TIMES, CANCELLATIONS, ...GROUPS];

/** The inputs of both printed pull-out schedules of a class: the teacher's and the substitute's. */
const PULLOUT_INPUTS = watching({
  services: SERVICES,
  // A snow day changes the cycle day of all later dates in a rotation. The notice does not name the day of this change,
  // since the teacher would take it for the day of the session.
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
