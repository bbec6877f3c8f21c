import {
  absent,
  either,
  id,
  is,
  isObject,
  list,
  noPayload,
  object,
  oneOf,
  only,
  orNull,
  payload,
  type Rule,
  text,
} from '../rules';

const EXAM_ID = /^[A-Za-z0-9-]{1,64}$/;
const examId = only<string>(
  (value) => typeof value === 'string' && EXAM_ID.test(value),
  '$ must be an exam-software id',
);

/** Null leaves the class, child or exam unmatched. */
const match = orNull(
  only<string>(
    (value) => typeof value === 'string' && value.length >= 1 && value.length <= 64,
    '$ must be an id or null',
  ),
);

/** A results file has at most 50 classes, with 500 children and 500 exams each. */
const MOST_CLASSES = 50;
const MOST_ANSWERS = 25_000;

/** Checks that all answers are objects before it checks the fields of the first one. */
function answers<T>(most: number, answer: Rule<T>): Rule<T[]> {
  const objects = list(only(isObject, 'each of $ must be an object'), {
    most,
    tooMany: 'too many answers in $',
  });
  const each = list(answer);
  return (value, field, siblings) => objects(value, field, siblings) || each(value, field, siblings);
}

const decisions = object('$ must be an object', {
  classes: answers(MOST_CLASSES, object('$ must be an object', { examClassId: examId, sectionId: match })),
  students: answers(
    MOST_ANSWERS,
    object('$ must be an object', { examClassId: examId, examStudentId: examId, studentId: match }),
  ),
  exams: answers(
    MOST_ANSWERS,
    object('$ must be an object', { examId, subjectId: match, categoryId: match }),
  ),
  useFile: answers(
    MOST_ANSWERS,
    object('$ must be an object', {
      examId,
      what: oneOf(['score', 'worth', 'name'], '$ must be score, worth or name'),
      examStudentId: either(is('what', 'score'), examId, absent('$ belongs only to a score')),
    }),
  ),
});

export const examImportPayloads = {
  'exam-import:open': noPayload,
  'exam-import:preview': payload({ token: text(64), decisions }),
  'exam-import:apply': payload({ token: text(64), decisions }),
  'exam-import:close': payload({ token: text(64) }),
  'exam-remembered:list': noPayload,
  'exam-remembered:retire': payload({ linkId: id, reason: text(4000) }),
};
