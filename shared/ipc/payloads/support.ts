/*
 * Holds the payload rules for designations, accommodations, services, interventions, the caseload
 * and seating suggestions. Adding a record demands its main fields, while updating one demands
 * only its id and lets the rest be absent. Voiding a designation or an accommodation also demands
 * a reason. Some rules depend on a sibling field, such as the kind of a designation or the start
 * of an accommodation.
 */
import { ACCOMMODATION_CATEGORIES, DESIGNATION_KINDS, RTI_DECISIONS, RTI_TIERS } from '../../support/kinds';
import {
  all,
  date,
  filledText,
  flag,
  id,
  is,
  isBlank,
  later,
  list,
  MAX_FREE_TEXT,
  nullable,
  oneOf,
  optional,
  payload,
  shortText,
  text,
  when,
  whole,
} from '../rules';

/**
 * Spread into both the add and the update payload, so the two accept the same details. Each may be
 * absent or null.
 */
const designation = {
  caseManager: nullable(text(200)),
  provider: nullable(text(200)),
  reviewDate: nullable(date),
  renewalDate: nullable(date),
  note: nullable(text(2000)),
};

/**
 * Adding requires it; updating wraps it in `optional`, which builds a new rule and leaves this one
 * as it is.
 */
const category = oneOf(ACCOMMODATION_CATEGORIES);
/**
 * More than 1000 characters is reported as too long before blankness is looked at.
 */
const detail = filledText(1000, 'an accommodation needs some detail');

/**
 * For a new designation, kind "rti" needs a tier, and kind "other" needs a label, which `nullable`
 * alone would let be absent. An update carries no kind, so neither demand can be made there. A new
 * accommodation must end after the day it starts: from 2024-03-01, `until` 2024-03-01 is refused
 * and 2024-03-02 passes. `later` compares texts, which works because both are YYYY-MM-DD by then.
 * An update may omit `from`, so there `until` is checked only as a date. An empty `studentIds`
 * list passes.
 */
export const supportPayloads = {
  'support:designations': payload({ studentId: id }),
  'support:add-designation': payload({
    studentId: id,
    yearId: id,
    kind: oneOf(DESIGNATION_KINDS),
    rtiTier: when(is('kind', 'rti'), oneOf(RTI_TIERS, 'an RTI designation needs a tier of 1, 2 or 3')),
    label: all(
      (label, _field, { kind }) =>
        kind === 'other' && isBlank(label) && 'an "other" designation needs a label',
      nullable(text(120)),
    ),
    ...designation,
  }),
  'support:update-designation': payload({
    designationId: id,
    label: nullable(text(120)),
    rtiTier: nullable(oneOf(RTI_TIERS, '$ must be 1, 2 or 3')),
    ...designation,
  }),
  'support:void-designation': payload({
    designationId: id,
    reason: filledText(500, 'removing a designation needs a reason'),
  }),
  'support:accommodations': payload({ studentId: id, date: optional(date) }),
  'support:add-accommodation': payload({
    studentId: id,
    category,
    detail,
    from: date,
    until: nullable(all(date, later('from', 'an accommodation must end after it starts'))),
    includeForSubs: optional(flag),
  }),
  'support:update-accommodation': payload({
    accommodationId: id,
    category: optional(category),
    detail: optional(detail),
    from: optional(date),
    until: nullable(date),
    includeForSubs: optional(flag),
  }),
  'support:void-accommodation': payload({
    accommodationId: id,
    reason: filledText(500, 'removing an accommodation needs a reason'),
  }),
  'support:services': payload({ studentId: id }),
  'support:set-service': payload({
    studentId: id,
    id: optional(id),
    label: filledText(120, 'a service needs a label'),
    minutesPerWeek: whole(0, 3000, '$ must be between 0 and 3000'),
    note: nullable(text(500)),
  }),
  'support:remove-service': payload({ id }),
  'support:interventions': payload({ studentId: id }),
  'support:add-intervention': payload({
    studentId: id,
    yearId: id,
    name: filledText(200, 'an intervention needs a name'),
    target: nullable(text(500)),
    startDate: optional(date),
    frequency: nullable(text(200)),
  }),
  'support:add-progress-note': payload({
    interventionId: id,
    body: filledText(MAX_FREE_TEXT, 'a progress note needs some text'),
    notedOn: optional(date),
  }),
  'support:decide-intervention': payload({
    interventionId: id,
    decision: oneOf(RTI_DECISIONS),
    decidedOn: optional(date),
  }),
  'support:caseload': payload({ yearId: id }),
  'support:seating-suggestions': payload({
    studentIds: list(shortText(64, 'each student id must be a short string'), {
      most: 200,
      tooMany: 'too many students',
    }),
    date,
  }),
};
