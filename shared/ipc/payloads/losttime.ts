import { MAX_MINUTES, MIN_MINUTES } from '../../losttime/limits';
import {
  date,
  dateRange,
  filledText,
  flag,
  freeText,
  id,
  nullable,
  oneOf,
  optional,
  payload,
  text,
  wholeFrom,
} from '../rules';

const minutes = wholeFrom(MIN_MINUTES, MAX_MINUTES);
const range = { yearId: id, ...dateRange, sectionId: nullable(id) };

export const losttimePayloads = {
  'losttime:categories': payload({ includeRetired: optional(flag) }),
  'losttime:create-category': payload({ name: text(60) }),
  'losttime:update-category': payload({
    categoryId: id,
    name: optional(text(60)),
    active: optional(flag),
  }),
  'losttime:add': payload({
    yearId: id,
    sectionId: nullable(id),
    categoryId: id,
    date,
    minutes,
    note: optional(freeText),
  }),
  'losttime:update': payload({
    entryId: id,
    categoryId: optional(id),
    date: optional(date),
    minutes: optional(minutes),
    note: nullable(freeText),
  }),
  'losttime:void': payload({
    entryId: id,
    reason: filledText(500, 'voiding an entry needs a reason'),
  }),
  'losttime:entries': payload(range),
  'losttime:voided': payload(range),
  'losttime:summary': payload({
    ...range,
    grain: optional(oneOf(['week', 'month'], '$ must be week or month')),
  }),
};
