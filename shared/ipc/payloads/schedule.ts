import { MAX_CYCLE_DAYS } from '../../schedule/cycle';
import { CALENDAR_KINDS, EVENT_KINDS } from '../../schedule/kinds';
import {
  absent,
  all,
  clockTime,
  date,
  either,
  fewDays,
  filledText,
  flag,
  id,
  is,
  isBlank,
  isSet,
  later,
  list,
  nullable,
  oneOf,
  only,
  optional,
  payload,
  type Rule,
  rangeEnd,
  shortText,
  text,
  word,
} from '../rules';

const templateName = filledText(120, 'a day template needs a name');
const calendarKind = word(20, CALENDAR_KINDS);

const cycleLabels: Rule<string[]> = all(
  only<string[]>(Array.isArray, '$ must be an array'),
  only((labels) => {
    const { length } = labels as unknown[];
    return length >= 1 && length <= MAX_CYCLE_DAYS;
  }, `a cycle runs between 1 and ${MAX_CYCLE_DAYS} days`),
  list(
    only<string>(
      (label) => !isBlank(label) && String(label).length <= 60,
      'each cycle-day label must be a short non-empty string',
    ),
  ),
);

const block = {
  label: filledText(120, 'a block needs a label'),
  startTime: clockTime,
  endTime: all(clockTime, later('startTime', 'a block must end after it starts')),
  sectionId: nullable(id),
  subjectId: nullable(id),
  location: nullable(text(200)),
};

export const schedulePayloads = {
  'schedule:cycle': payload({ yearId: id }),
  'schedule:create-cycle': payload({
    yearId: id,
    kind: oneOf(['weekly', 'rotating'], '$ must be weekly or rotating'),
    anchorDate: either(is('kind', 'rotating'), date, absent('a weekly cycle takes no anchor date')),
    labels: optional(cycleLabels),
  }),
  'schedule:rename-cycle-day': payload({
    cycleDayId: id,
    label: filledText(60, 'a cycle day needs a label'),
  }),
  'schedule:reorder-cycle': payload({
    cycleId: id,
    orderedIds: list(shortText(64, 'each id must be a short string'), {
      empty: '$ must be a non-empty array',
      most: MAX_CYCLE_DAYS,
      tooMany: `a cycle runs at most ${MAX_CYCLE_DAYS} days`,
    }),
  }),
  'schedule:remove-cycle-day': payload(
    { cycleDayId: id, remapTo: optional(id), endOn: optional(date), asOf: date },
    ({ remapTo, endOn }) =>
      remapTo !== undefined && endOn !== undefined && 'remap the recurrences or end them, not both',
  ),
  'schedule:preview-remove-cycle-day': payload({ cycleDayId: id, asOf: date }),
  'schedule:templates': payload({ yearId: id }),
  'schedule:create-template': payload({ yearId: id, name: templateName, isDefault: optional(flag) }),
  'schedule:rename-template': payload({ templateId: id, name: templateName }),
  'schedule:set-template-active': payload({ templateId: id, active: flag }),
  'schedule:preview-retire-template': payload({ templateId: id }),
  'schedule:add-block': payload({ templateId: id, ...block }),
  'schedule:update-block': payload({ blockId: id, ...block }),
  'schedule:remove-block': payload({ blockId: id }),
  'schedule:blocks': payload({ templateId: id }),
  'schedule:set-cycle-day-template': payload({ cycleDayId: id, templateId: id }),
  'schedule:add-special': payload({
    cycleDayId: id,
    name: filledText(120, 'a special needs a name'),
    startTime: clockTime,
    endTime: all(clockTime, later('startTime', 'a special must end after it starts')),
    sectionId: nullable(id),
    location: nullable(text(200)),
  }),
  'schedule:remove-special': payload({ specialId: id }),
  'schedule:set-exception': payload({
    yearId: id,
    date,
    templateId: id,
    sectionId: nullable(id),
    note: optional(text(500)),
  }),
  'schedule:clear-exception': payload({ yearId: id, date, sectionId: nullable(id) }),
  'schedule:add-event': payload({
    yearId: id,
    date,
    kind: oneOf(EVENT_KINDS),
    title: filledText(200, 'an event needs a title'),
    startTime: all(
      (start, _field, { endTime }) => isSet(start) !== isSet(endTime) && 'an event has both times or neither',
      nullable(clockTime),
    ),
    endTime: nullable(
      all(
        clockTime,
        (end, _field, { startTime }) =>
          String(end) < String(startTime) && 'an event cannot end before it starts',
      ),
    ),
    sectionId: nullable(id),
    note: optional(text(500)),
  }),
  'schedule:void-event': payload({
    eventId: id,
    reason: filledText(500, 'removing an event needs a reason'),
  }),
  'schedule:events': payload({ yearId: id, from: date, to: date }),
  'schedule:day': payload({ yearId: id, date, sectionId: nullable(id) }),
  'schedule:range': payload({
    yearId: id,
    from: text(10),
    to: all(rangeEnd('from', '"from" must not be after "to"'), fewDays),
    sectionId: nullable(id),
  }),
  'calendar:days': payload({ yearId: id, from: optional(date), to: optional(date) }),
  'calendar:preview': payload({ yearId: id, from: date, to: date, kind: calendarKind }),
  'calendar:mark': payload({
    yearId: id,
    from: date,
    to: date,
    kind: calendarKind,
    label: nullable(text(120)),
    confirmed: optional(flag),
  }),
  'calendar:clear': payload({ yearId: id, from: date, to: date }),
};
