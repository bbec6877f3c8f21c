import { EXCEPTION_KINDS, SERVICE_KINDS } from '../../pullout/kinds';
import {
  all,
  date,
  dateRange,
  type Fields,
  fewDays,
  filledText,
  flag,
  id,
  idList,
  is,
  isBlank,
  isSet,
  later,
  list,
  nullable,
  oneOf,
  optional,
  payload,
  text,
  time,
  when,
  whole,
} from '../rules';

const kind = all(
  oneOf(SERVICE_KINDS),
  (value, _field, { label }) => value === 'other' && isBlank(label) && 'an "other" service needs a label',
);

const endsAfterStart = (end: unknown, _field: string, { start }: Fields) =>
  isSet(start) && isSet(end) && String(end) <= String(start) && 'a service must end after it starts';

const weekdays = list(whole(0, 6, 'each weekday must be 0 (Sunday) to 6 (Saturday)'), {
  most: 7,
  notAList: '$ must be a short array',
  tooMany: '$ must be a short array',
});

const names = {
  label: nullable(text(120)),
  provider: nullable(text(200)),
  location: nullable(text(120)),
};
const dates = {
  effectiveFrom: optional(date),
  effectiveUntil: nullable(date),
  weekdays: optional(weekdays),
};

interface Days {
  weekdays?: number[];
  cycleDayIds?: string[];
}
const onOneBasis = ({ weekdays = [], cycleDayIds = [] }: Days) =>
  weekdays.length > 0 &&
  cycleDayIds.length > 0 &&
  'a service runs on weekdays or on cycle days, not both — record a mixed schedule as two services';
const hasADay = ({ weekdays = [], cycleDayIds = [] }: Days) =>
  weekdays.length + cycleDayIds.length === 0 && 'a service needs at least one day';

/** The fields that a service for one child and a service for a group have in common. */
const newService = {
  kind,
  ...names,
  start: time,
  end: all(time, endsAfterStart),
  ...dates,
  cycleDayIds: optional(idList),
};
const changedService = {
  kind: optional(kind),
  ...names,
  start: nullable(time),
  end: all(nullable(time), endsAfterStart),
  ...dates,
  cycleDayIds: optional(idList),
};

const weeks = { from: dateRange.from, to: all(dateRange.to, fewDays) };

const groupName = filledText(200, 'a group needs a name');

export const pulloutPayloads = {
  'pullout:schedules': payload({ yearId: id, studentId: optional(id) }),
  'pullout:add-service': payload({ studentId: id, yearId: id, ...newService }, onOneBasis, hasADay),
  'pullout:update-service': payload({ serviceId: id, ...changedService }, onOneBasis),
  'pullout:end-service': payload({ serviceId: id, lastDay: date }),
  'pullout:void-service': payload({
    serviceId: id,
    reason: filledText(500, 'removing a service needs a reason'),
  }),
  'pullout:add-group': payload({ yearId: id, name: groupName, ...newService }, onOneBasis, hasADay),
  'pullout:update-group': payload({ groupId: id, name: optional(groupName), ...changedService }, onOneBasis),
  'pullout:void-group': payload({
    groupId: id,
    reason: filledText(500, 'removing a group needs a reason'),
  }),
  'pullout:add-member': payload({
    groupId: id,
    studentId: id,
    from: optional(date),
    until: nullable(date),
  }),
  'pullout:end-membership': payload({ memberId: id, lastDay: date }),
  'pullout:remove-membership': payload({ memberId: id, confirmed: optional(flag) }),
  'pullout:add-exception': payload({
    yearId: id,
    serviceId: all(
      (serviceId, _field, { groupId }) =>
        (serviceId === undefined) === (groupId === undefined) &&
        'an exception belongs to one service or one group',
      optional(id),
    ),
    groupId: optional(id),
    kind: oneOf(EXCEPTION_KINDS),
    onDate: when(is('kind', 'cancel', 'move'), date),
    newDate: all(
      (newDate, _field, { kind, newStart }) =>
        kind === 'move' && !isSet(newDate) && !isSet(newStart) && 'a move needs a new date or a new time',
      nullable(date),
    ),
    newStart: nullable(time),
    newEnd: nullable(time),
    fromDate: when(is('kind', 'pause'), date),
    untilDate: when(is('kind', 'pause'), all(date, later('fromDate', 'a pause must end after it starts'))),
    anchorDate: when(is('kind', 'alternate'), date),
    parity: when(is('kind', 'alternate'), oneOf([0, 1], '$ must be 0 or 1')),
    note: nullable(text(500)),
  }),
  'pullout:remove-exception': payload({ exceptionId: id }),
  'pullout:week': payload({ yearId: id, sectionId: optional(id), ...weeks }),
  'pullout:missed': payload({ yearId: id, studentId: id, sectionId: optional(id), ...weeks }),
  'pullout:out-now': payload({ yearId: id, date, time }),
  'pullout:event-conflicts': payload({ yearId: id, date, start: time, end: time }),
};
