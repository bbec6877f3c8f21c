import {
  CONTACT_METHODS,
  CONTACT_TONES,
  CONTACT_TOPICS,
  DISMISSAL_METHODS,
  MEDICAL_KINDS,
  PATTERN_KINDS,
} from '../../family/kinds';
import {
  all,
  date,
  entries,
  filledText,
  flag,
  freeText,
  id,
  idList,
  is,
  later,
  list,
  MAX_FREE_TEXT,
  nullable,
  object,
  oneOf,
  only,
  optional,
  orNull,
  payload,
  realDate,
  shortText,
  smallCount,
  text,
  timestamp,
  when,
  whole,
} from '../rules';

const adult = {
  relationship: nullable(text(100)),
  email: nullable(text(200)),
  preferredLanguage: nullable(text(60)),
  priority: optional(smallCount),
  livesWith: optional(flag),
  note: nullable(text(1000)),
};
const adultKind = oneOf(['guardian', 'other'], '$ must be guardian or other');
const adultName = filledText(200, 'an adult needs a name');

const pattern = {
  studentId: id,
  yearId: id,
  kind: oneOf(PATTERN_KINDS),
  anchorDate: when(
    is('kind', 'alternating'),
    all(
      only<string>(
        (value) => typeof value === 'string',
        'an alternating pattern needs the date week A starts',
      ),
      realDate,
    ),
  ),
  slots: list(
    object('each slot must be an object', {
      weekday: whole(0, 5, '$ must be 0 (every day) or 1..5'),
      week: nullable(oneOf(['A', 'B'], '$ must be A, B or null')),
      method: oneOf(DISMISSAL_METHODS),
      detail: nullable(text(200)),
    }),
    { most: 20, tooMany: 'too many dismissal slots' },
  ),
};

/**
 * The part of a contact that is about one child alone. A document about this child may show no other text of the contact.
 */
const ownPart = {
  summary: nullable(freeText),
  outcome: nullable(freeText),
  followUpDate: nullable(date),
  topics: optional(list(oneOf(CONTACT_TOPICS, `each topic must be one of ${CONTACT_TOPICS.join(', ')}`))),
  recipientIds: optional(idList),
};
const perStudent = entries(
  shortText(64, 'student id is too long'),
  object('each entry must be an object', ownPart),
);

export const familyPayloads = {
  'family:adults': payload({ studentId: id }),
  'family:create-adult': payload({ studentId: id, kind: adultKind, name: adultName, ...adult }),
  'family:update-adult': payload({
    adultId: id,
    kind: optional(adultKind),
    name: optional(adultName),
    ...adult,
  }),
  'family:void-adult': payload({
    adultId: id,
    reason: filledText(500, 'removing an adult needs a reason'),
    confirmed: optional(flag),
  }),
  'family:preview-void-adult': payload({ adultId: id, date: optional(date) }),
  'family:set-phone': payload({
    adultId: id,
    id: optional(id),
    label: text(40),
    number: filledText(40, 'a phone number cannot be blank'),
  }),
  'family:remove-phone': payload({
    phoneId: id,
    reason: filledText(300, 'a removal needs a reason'),
    confirmed: optional(flag),
  }),
  'family:preview-remove-phone': payload({ phoneId: id }),
  'family:pickup': payload({ studentId: id, date }),
  'family:set-pickup': payload({
    studentId: id,
    adultId: id,
    status: oneOf(['authorized', 'not-authorized'], '$ must be authorized or not-authorized'),
    from: date,
    until: nullable(all(date, later('from', 'a pickup range must end after it starts'))),
    note: nullable(text(1000)),
    reason: nullable(text(500)),
  }),
  'family:notes': payload({ studentId: id }),
  'family:add-note': payload({
    studentId: id,
    body: filledText(4000, 'a note needs some text'),
    severity: optional(oneOf(['info', 'caution', 'critical'], '$ must be info, caution or critical')),
    isCustody: optional(flag),
  }),
  'family:void-note': payload({
    noteId: id,
    reason: filledText(500, 'removing a note needs a reason'),
  }),
  'family:medical': payload({ studentId: id }),
  'family:set-medical': payload({
    studentId: id,
    id: optional(id),
    kind: oneOf(MEDICAL_KINDS),
    name: filledText(200, 'a medical contact needs a name'),
    phone: nullable(text(40)),
    policyNumber: nullable(text(80)),
    note: nullable(text(500)),
  }),
  'family:remove-medical': payload({ id, reason: filledText(300, 'a removal needs a reason') }),
  'family:pattern': payload({ studentId: id, yearId: id }),
  'family:set-pattern': payload(pattern),
  'family:preview-pattern': payload({
    ...pattern,
    from: optional(date),
    days: optional(whole(1, 40, '$ must be 1..40')),
  }),
  'family:set-override': payload({
    studentId: id,
    yearId: id,
    date,
    method: orNull(
      oneOf(DISMISSAL_METHODS, `$ must be one of ${DISMISSAL_METHODS.join(', ')}, or null to cancel`),
    ),
    detail: nullable(text(200)),
    authorizedBy: nullable(text(200)),
    note: nullable(text(500)),
  }),
  'family:overrides': payload({ studentId: id, from: date, to: date }),
  'family:preview-clear-override': payload({ overrideId: id, yearId: id }),
  'family:clear-override': payload({
    overrideId: id,
    reason: filledText(300, 'clearing a dismissal change needs a reason'),
  }),
  'family:dismissal': payload({ studentId: id, yearId: id, date }),
  'family:log-contact': payload({
    yearId: id,
    studentIds: list(shortText(64, 'each student id must be a short string'), {
      empty: 'a contact entry needs at least one student',
      most: 50,
      tooMany: 'too many students',
    }),
    method: oneOf(CONTACT_METHODS),
    direction: oneOf(['out', 'in'], '$ must be out or in'),
    tone: oneOf(CONTACT_TONES),
    occurredAt: optional(timestamp),
    commonNote: nullable(freeText),
    perStudent: optional(perStudent),
  }),
  'family:contacts': payload({ studentId: id, limit: optional(smallCount) }),
  'family:correct-contact': payload({
    entryId: id,
    summary: filledText(MAX_FREE_TEXT, 'a correction needs the corrected wording'),
    outcome: nullable(freeText),
    reason: nullable(text(500)),
  }),
  'family:individualize': payload({ entryId: id, ...ownPart }),
  'family:void-contact': payload({
    entryId: id,
    reason: filledText(500, 'removing a contact entry needs a reason'),
  }),
  'family:staleness': payload({
    sectionId: id,
    yearId: id,
    asOf: optional(date),
    staleWeeks: optional(smallCount),
  }),
  'family:sheet-freshness': payload({
    studentId: all(
      (studentId, _field, { sectionId }) =>
        (studentId === undefined) === (sectionId === undefined) &&
        'name exactly one of "studentId" or "sectionId"',
      optional(id),
    ),
    sectionId: optional(id),
    yearId: id,
    asOf: optional(date),
  }),
};
