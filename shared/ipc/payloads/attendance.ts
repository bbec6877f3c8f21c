/*
 * Sets what a caller may send on each attendance channel. Most fields are checked one by one, and
 * where fields depend on each other, a last function sees them together and returns a message or
 * false. The rules for a single mark and for the mapping of reasons are built first and then
 * nested in the payloads that carry them.
 */
import { ATTENDANCE_REASONS } from '../../attendance/kinds';
import {
  date,
  entries,
  filledText,
  flag,
  id,
  isSet,
  list,
  nullable,
  object,
  oneOf,
  only,
  optional,
  payload,
  savePath,
  text,
  time,
  word,
} from '../rules';

/**
 * Shared by marks and intervals. The `reason` of `attendance:remove-interval` is a different
 * field: required text in the teacher's own words.
 */
const reason = optional(oneOf(ATTENDANCE_REASONS));

/**
 * A mark with status absent and arrival 09:10 is refused. With status present the first comparison
 * is false, so an arrival is accepted.
 */
const mark = object(
  'each mark must be an object',
  {
    studentId: id,
    sectionId: id,
    yearId: id,
    date,
    status: word(20, ['present', 'absent'], 'status must be present or absent'),
    reason,
    excused: optional(flag),
    note: optional(text(1000)),
    arrival: nullable(time),
    correctionNote: optional(text(500)),
  },
  ({ status, arrival }) => status === 'absent' && isSet(arrival) && 'an absent student has no arrival time',
);

/** Says for each reason whether an absence counts as excused. */
const mapping = entries(
  oneOf(ATTENDANCE_REASONS, 'unknown reason $'),
  only<boolean>((value) => typeof value === 'boolean', '$ must map to true or false'),
);

/**
 * An interval may be added with `returned` null, and `attendance:close-interval` then has to
 * supply the time. A summary needs at least one of class and student: both together pass, `yearId`
 * alone does not.
 */
export const attendancePayloads = {
  'attendance:day': payload({ sectionId: id, date }),
  'attendance:mark-many': payload({
    marks: list(mark, { most: 500, tooMany: 'too many students in one write' }),
  }),
  'attendance:take': payload({ sectionId: id, yearId: id, date }),
  'attendance:add-interval': payload({
    studentId: id,
    date,
    departure: time,
    returned: nullable(time),
    reason,
    excused: optional(flag),
    note: optional(text(1000)),
  }),
  'attendance:close-interval': payload({ intervalId: id, returned: time }),
  'attendance:remove-interval': payload({
    intervalId: id,
    reason: filledText(300, 'a removal needs a reason'),
  }),
  'attendance:revisions': payload({ studentId: id, date }),
  'attendance:summary': payload(
    { sectionId: optional(id), studentId: optional(id), yearId: id },
    ({ sectionId, studentId }) => !sectionId && !studentId && 'needs either a sectionId or a studentId',
  ),
  'attendance:heat-strip': payload({ sectionId: id, yearId: id, from: date, to: date }),
  'attendance:rally': payload({ sectionId: id, date, at: time }),
  'attendance:csv': payload({
    sectionId: id,
    yearId: id,
    from: date,
    to: date,
    destination: oneOf(['preview', 'save'], '$ must be preview or save'),
    savePath: savePath('destination'),
  }),
  'attendance:set-mapping': payload({ mapping }),
};
