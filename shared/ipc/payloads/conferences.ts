import { CLOSING_STATUSES, INTERPRETER_STATES, MODALITIES } from '../../conferences/kinds';
import { CONTACT_TONES } from '../../family/kinds';
import {
  all,
  date,
  filledText,
  flag,
  freeText,
  id,
  later,
  nullable,
  oneOf,
  optional,
  payload,
  rangeEnd,
  recordIds,
  text,
  time,
  wholeFrom,
  word,
} from '../rules';
import { delivery, output, savedTo } from './batch';

const modality = oneOf(MODALITIES, '$ must be in-person, phone, video or other');

const span = {
  roundId: id,
  date,
  start: time,
  end: all(time, later('start', '"end" must be after "start"')),
};

export const conferencesPayloads = {
  'conference:rounds': payload({ yearId: id }),
  'conference:create-round': payload({
    yearId: id,
    name: filledText(120, 'a round needs a name'),
    fromDate: text(10),
    toDate: rangeEnd('fromDate', 'a round cannot end before it starts'),
    slotMinutes: wholeFrom(5, 120),
    bufferMinutes: optional(wholeFrom(0, 60)),
  }),
  'conference:add-window': payload(span),
  'conference:remove-window': payload({ windowId: id }),
  'conference:add-break': payload({ ...span, label: optional(text(120)) }),
  'conference:remove-break': payload({ breakId: id }),
  'conference:grid': payload({ roundId: id }),
  'conference:appointments': payload({ roundId: id, date: optional(date) }),
  'conference:unscheduled': payload({ roundId: id, sectionId: id, asOf: optional(date) }),
  'conference:create-appointment': payload({
    roundId: id,
    studentId: id,
    recipientIds: optional(recordIds),
    modality: optional(modality),
    location: optional(text(500)),
    date: optional(date),
    start: optional(time),
  }),
  'conference:schedule': payload({
    appointmentId: id,
    date: nullable(date),
    start: nullable(time),
    confirmed: optional(flag),
  }),
  'conference:update-appointment': payload({
    appointmentId: id,
    modality: optional(modality),
    location: nullable(text(500)),
    interpreterState: optional(
      word(20, INTERPRETER_STATES, '$ must be none, requested, confirmed or declined'),
    ),
    interpreterLanguage: nullable(text(60)),
    confirmed: optional(flag),
  }),
  'conference:set-recipients': payload({
    appointmentId: id,
    adultIds: recordIds,
    confirmed: optional(flag),
  }),
  'conference:interpreter-suggestion': payload({ appointmentId: id }),
  'conference:close': payload({
    appointmentId: id,
    status: word(20, CLOSING_STATUSES, '$ must be held, no-show, cancelled or rescheduled'),
    outcomeNote: nullable(freeText),
    tone: optional(word(20, CONTACT_TONES, '$ must be positive, neutral or concern')),
    followUpDate: nullable(date),
  }),
  'conference:void-appointment': payload({
    appointmentId: id,
    reason: filledText(500, 'voiding an appointment needs a reason'),
  }),
  'conference:prep': payload({ roundId: id, studentId: id }),
  'conference:save-prep': payload({
    roundId: id,
    studentId: id,
    strengths: optional(freeText),
    concerns: optional(freeText),
    goals: optional(freeText),
    discussionPoints: optional(freeText),
    includeSupportDetail: optional(flag),
  }),
  'conference:batch-prep': payload({
    roundId: id,
    date,
    yearId: id,
    gradingPeriodId: id,
    sectionId: optional(id),
    output,
    delivery,
    ...savedTo,
  }),
};
