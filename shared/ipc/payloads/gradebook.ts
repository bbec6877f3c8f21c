import {
  all,
  date,
  filledText,
  flag,
  hundredths,
  id,
  isSet,
  list,
  nullable,
  object,
  oneOf,
  only,
  optional,
  payload,
  savePath,
  smallCount,
  text,
  word,
} from '../rules';

const cellOwner = only<string>(
  (value) => typeof value === 'string',
  'assignmentId and studentId are required',
);

/** A score has points or a status. If it has neither, the cell is cleared. */
const score = object('each score must be an object', {
  assignmentId: cellOwner,
  studentId: cellOwner,
  earned: nullable(
    all(
      (_, _field, { status }) => isSet(status) && 'a cell holds either points or a status, not both',
      hundredths,
    ),
  ),
  status: nullable(
    oneOf(['missing', 'excused', 'not-assessed'], 'status must be missing, excused, or not-assessed'),
  ),
  late: optional(flag),
});

const assignmentName = filledText(200, 'an assignment needs a name');

const weight = all(
  hundredths,
  only((value) => value !== 0, 'a category weight must be greater than zero'),
);

export const gradebookPayloads = {
  'subject:list': payload({ sectionId: id }),
  'grade:grid': payload({ subjectId: id, gradingPeriodId: id }),
  'grade:set-scores': payload({
    scores: list(score, { most: 5000, tooMany: 'too many cells in one write' }),
  }),
  'grade:create-assignment': payload({
    subjectId: id,
    gradingPeriodId: id,
    yearId: id,
    name: assignmentName,
    categoryId: optional(id),
    assignedDate: date,
    dueDate: optional(date),
    pointsPossible: hundredths,
    description: optional(text(4000)),
  }),
  'grade:update-assignment': payload({
    assignmentId: id,
    changes: object('$ must be an object', {
      name: optional(assignmentName),
      gradingPeriodId: optional(id),
      categoryId: nullable(id),
      assignedDate: optional(date),
      dueDate: optional(date),
      pointsPossible: optional(hundredths),
      description: nullable(text(4000)),
    }),
  }),
  'grade:preview-void-assignment': payload({ assignmentId: id }),
  'grade:void-assignment': payload({ assignmentId: id, reason: filledText(500, 'a reason is required') }),
  'grade:removed-assignments': payload({ subjectId: id, gradingPeriodId: optional(id) }),
  'grade:move-assignment-period': payload({ assignmentId: id, gradingPeriodId: id }),
  'grade:copy-assignment': payload({
    assignmentId: id,
    subjectId: id,
    gradingPeriodId: id,
    yearId: id,
    categoryId: optional(id),
  }),
  'grade:config': payload({ subjectId: id }),
  'grade:update-config': payload({
    subjectId: id,
    mode: optional(
      word(40, ['weighted-categories', 'total-points'], 'mode must be weighted-categories or total-points'),
    ),
    missingCountsAsZero: optional(flag),
  }),
  'grade:create-category': payload({
    subjectId: id,
    name: filledText(120, 'a category needs a name'),
    weight,
    dropLowest: optional(smallCount),
  }),
  'grade:update-category': payload({
    categoryId: id,
    name: optional(text(120)),
    weight: optional(weight),
    dropLowest: optional(smallCount),
  }),
  'grade:missing-work': payload({ sectionId: id, yearId: id, asOf: optional(date) }),
  'grade:academics': payload({ studentId: id, yearId: id, gradingPeriodId: id }),
  'grade:export-csv': payload({
    sectionId: id,
    gradingPeriodId: id,
    destination: oneOf(['preview', 'save'], '$ must be preview or save'),
    savePath: savePath('destination'),
  }),
};
