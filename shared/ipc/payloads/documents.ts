import { COMMENT_KINDS } from '../../documents/kinds';
import {
  absent,
  all,
  body,
  date,
  either,
  type Fields,
  flag,
  id,
  is,
  nullable,
  oneOf,
  optional,
  payload,
  templateId,
  text,
  when,
  word,
} from '../rules';
import { delivery, output, savedTo } from './batch';

const kind = oneOf(COMMENT_KINDS);

const printer = either(is('delivery', 'print'), optional(text(200)), absent('$ belongs only to a print run'));

const isSupportCard = is('document', 'support-card');

/**
 * A support card is for a student, and the other documents are for a class. If the payload has the wrong one of these two
 * ids, the complaint says so. Otherwise it would only say that the right id is missing.
 */
const rightScope = (_document: unknown, _field: string, request: Fields) =>
  isSupportCard(request)
    ? request.sectionId !== undefined && 'a support card is scoped to a student'
    : request.studentId !== undefined && 'a pull-out schedule is scoped to a section';

export const documentsPayloads = {
  'documents:comment': payload({ studentId: id, gradingPeriodId: id, kind }),
  'documents:save-comment': payload({ studentId: id, gradingPeriodId: id, yearId: id, kind, body }),
  'documents:comments': payload({ gradingPeriodId: id, kind }),
  'documents:finalise-comment': payload({ commentId: id }),
  'documents:batch-roster': payload({ sectionId: id, asOf: optional(date) }),
  'documents:batch': payload({
    templateId,
    sectionId: id,
    yearId: id,
    gradingPeriodId: optional(id),
    output,
    saveToStudentFile: all(
      flag,
      (filed, _field, { output }) =>
        filed === true &&
        output === 'combined' &&
        'a combined PDF cannot be saved to a student file — choose one file per student',
    ),
    asOf: optional(date),
    certificateTitle: nullable(text(120)),
    certificateReason: nullable(text(500)),
    delivery,
    deviceName: printer,
    ...savedTo,
  }),
  'documents:binder-freshness': payload({
    document: all(
      word(40, ['support-card', 'pullout-sub', 'pullout-teacher'], 'unknown binder document'),
      rightScope,
    ),
    studentId: when(isSupportCard, id),
    sectionId: when((request) => !isSupportCard(request), id),
    yearId: id,
    today: optional(date),
  }),
};
