import { FORM_STATUSES } from '../../forms/kinds';
import {
  cents,
  date,
  filledText,
  flag,
  freeText,
  id,
  nullable,
  optional,
  payload,
  rangeEnd,
  someRecordIds,
  text,
  timestamp,
  word,
} from '../rules';
import { delivery, output, savedTo } from './batch';

const scope = payload({ formId: id, asOf: optional(date) });

export const formsPayloads = {
  'forms:list': payload({ yearId: id, asOf: date, sectionId: optional(id) }),
  'forms:create': payload({
    yearId: id,
    title: filledText(200, 'a form needs a title'),
    sentDate: text(10),
    dueDate: rangeEnd('sentDate', 'a form cannot be due before it goes home'),
    sectionIds: someRecordIds('a form has to go to at least one class'),
    needsSignature: optional(flag),
    collectsMoney: optional(flag),
    amountCents: nullable(cents),
    note: optional(freeText),
  }),
  'forms:update': payload({
    formId: id,
    title: optional(text(200)),
    sentDate: optional(date),
    dueDate: optional(date),
    needsSignature: optional(flag),
    collectsMoney: optional(flag),
    amountCents: nullable(cents),
    note: nullable(freeText),
  }),
  'forms:void': payload({ formId: id, reason: filledText(500, 'voiding a form needs a reason') }),
  'forms:roster': scope,
  'forms:set-status': payload({
    formId: id,
    studentId: id,
    status: word(20, FORM_STATUSES),
    at: optional(timestamp),
  }),
  'forms:mark-all-returned': payload({ formId: id, at: optional(timestamp) }),
  'forms:outstanding': scope,
  'forms:owed-by': payload({ studentId: id, yearId: id, asOf: date }),
  'forms:overdue-count': payload({ yearId: id, asOf: date }),
  'forms:batch-reminders': payload({
    formId: id,
    asOf: optional(date),
    output,
    delivery,
    ...savedTo,
  }),
};
