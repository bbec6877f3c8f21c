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
  isBlank,
  nullable,
  oneOf,
  optional,
  payload,
  savePath,
  templateId,
  text,
  when,
  word,
} from '../rules';

const kind = oneOf(COMMENT_KINDS);

const onePerStudent = is('output', 'per-student');

/** Where the documents of a whole class go. One job per student prints without a dialog, on a printer that is named. */
export const batchDelivery = {
  delivery: all(
    oneOf(['preview', 'print', 'save'], '$ must be preview, print or save'),
    (delivery, _field, run) =>
      delivery === 'print' &&
      onePerStudent(run) &&
      isBlank(run.deviceName) &&
      'a print run needs the printer’s name',
  ),
  deviceName: either(is('delivery', 'print'), optional(text(200)), absent('$ belongs only to a print run')),
  savePath: savePath('delivery'),
  saveDir: all(savePath('delivery'), (folder, _field, run) => {
    if (run.delivery !== 'save') return undefined;
    if (onePerStudent(run)) return folder === undefined && 'saving one file per student needs a folder';
    return folder !== undefined && 'a combined run saves one file, not a folder';
  }),
};

export const batchOutput = oneOf(['combined', 'per-student'], '$ must be combined or per-student');

const isSupportCard = is('document', 'support-card');

/** The document decides what it is about; naming the wrong thing is refused before the right one is missed. */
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
    output: batchOutput,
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
    ...batchDelivery,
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
