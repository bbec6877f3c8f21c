import { CONSTRAINT_KINDS, GROUP_MODES, LEVELS, PICK_OUTCOMES } from '../../groups/kinds';
import {
  all,
  date,
  filledText,
  flag,
  id,
  isSet,
  list,
  nullable,
  oneOf,
  optional,
  orNull,
  payload,
  shortText,
  smallCount,
  text,
  time,
  whole,
} from '../rules';

const students = whole(1, 200, '$ must be a whole number of students, 1..200');
const week = whole(0, 60, '$ must be a week of the school year, 0..60');
const jobName = filledText(120, 'a job needs a name');

const group = list(shortText(64, 'each student id must be a short string'), {
  notAList: 'each group must be an array of student ids',
  most: 200,
  tooMany: 'too many students in one group',
});

export const groupsPayloads = {
  'groups:roster': payload({ sectionId: id, date }),
  'groups:constraints': payload({ sectionId: id }),
  'groups:add-constraint': payload({
    sectionId: id,
    studentA: id,
    studentB: id,
    kind: oneOf(CONSTRAINT_KINDS, '$ must be keep-apart or keep-together'),
    note: nullable(text(500)),
  }),
  'groups:remove-constraint': payload({ constraintId: id }),
  'groups:level-tags': payload({ sectionId: id, subjectId: id }),
  'groups:set-level-tag': payload({
    studentId: id,
    sectionId: id,
    subjectId: id,
    level: orNull(oneOf(LEVELS, '$ must be 1, 2, 3, or null to clear it')),
  }),
  'groups:tagged-subjects': payload({ sectionId: id }),
  'groups:generate': payload({
    yearId: id,
    sectionId: id,
    date,
    mode: oneOf(GROUP_MODES),
    groupSize: all(
      (size, _field, { groupCount }) =>
        isSet(size) === isSet(groupCount) && 'choose a group size or a number of groups, not both',
      nullable(students),
    ),
    groupCount: nullable(students),
    subjectId: all(
      (subjectId, _field, { mode }) =>
        mode === 'balanced' &&
        typeof subjectId !== 'string' &&
        'balanced groups need the subject whose tags balance them',
      nullable(id),
    ),
    excludeAbsent: optional(flag),
  }),
  'groups:sets': payload({ sectionId: id, namedOnly: optional(flag), limit: optional(smallCount) }),
  'groups:set': payload({ groupSetId: id }),
  'groups:adjust': payload({
    groupSetId: id,
    groups: list(group, { most: 60, tooMany: 'too many groups' }),
  }),
  'groups:name': payload({
    groupSetId: id,
    name: orNull(filledText(120, 'a saved grouping needs a name')),
  }),
  'picker:start': payload({ yearId: id, sectionId: id, date, time: nullable(time) }),
  'picker:draw': payload({ sessionId: id }),
  'picker:record': payload({
    sessionId: id,
    studentId: id,
    outcome: oneOf(PICK_OUTCOMES, '$ must be picked or skipped'),
  }),
  'picker:session': payload({ sessionId: id }),
  'picker:sessions': payload({ sectionId: id, limit: optional(smallCount) }),
  'cold-call:list': payload({
    sectionId: optional(id),
    studentId: optional(id),
    coveringDate: optional(date),
  }),
  'cold-call:add': payload({
    studentId: id,
    sectionId: nullable(id),
    from: date,
    until: nullable(date),
    note: nullable(text(1000)),
  }),
  'cold-call:update': payload({
    id,
    from: optional(date),
    until: nullable(date),
    note: nullable(text(1000)),
  }),
  'cold-call:remove': payload({ id }),
  'jobs:list': payload({ sectionId: id, includeInactive: optional(flag) }),
  'jobs:seed': payload({ sectionId: id }),
  'jobs:create': payload({ sectionId: id, name: jobName }),
  'jobs:update': payload({ jobId: id, name: optional(jobName), active: optional(flag) }),
  'jobs:assign-week': payload({ yearId: id, sectionId: id, date, week: optional(week) }),
  'jobs:set-assignment': payload({ sectionId: id, jobId: id, studentId: id, week }),
  'jobs:week': payload({ sectionId: id, week }),
  'jobs:history': payload(
    {
      sectionId: id,
      studentId: id,
      fromWeek: all(
        (from, _field, { toWeek }) =>
          (from === undefined) !== (toWeek === undefined) && 'a week range needs both ends or neither',
        optional(week),
      ),
      toWeek: optional(week),
    },
    ({ fromWeek = 0, toWeek = fromWeek }) => fromWeek > toWeek && '"fromWeek" must not be after "toWeek"',
  ),
};
