import {
  FILE_NEWER_VERSION,
  FILE_NOT_RESULTS,
  FILE_OTHER_KIND,
  FILE_TOO_LARGE,
  fileMalformed,
  quoted,
} from '#shared/exam-import/sentences';
import { type Entry, entry, Malformed, type Values } from './fields';
import { isRealDate } from './points';
import {
  EXAM_STATES,
  type Exam,
  type ExamClass,
  type ExamResult,
  type ExamStudent,
  RESULT_STATUSES,
  type ResultsFile,
} from './results-file';

const RESULTS_FORMAT = 'tarnlet-results';
const KNOWN_RESULTS_VERSION = 1;
export const MAX_RESULTS_BYTES = 8 * 1024 * 1024;

const MOST_CLASSES = 50;
/** Of the students of a class, its exams, and the results of each. */
const MOST_IN_A_CLASS = 500;

export interface ResultsRefusal {
  kind: 'too-large' | 'not-results' | 'other-kind' | 'newer-version' | 'malformed';
  /** What the teacher reads. */
  sentence: string;
}

export type ReadResults = { ok: true; file: ResultsFile } | { ok: false; refusal: ResultsRefusal };

const refused = (kind: ResultsRefusal['kind'], sentence: string): ReadResults => ({
  ok: false,
  refusal: { kind, sentence },
});

/** Takes a file whole or refuses it whole. It never fails for what a file holds. */
export function readResultsFile(bytes: Uint8Array): ReadResults {
  if (bytes.length > MAX_RESULTS_BYTES) return refused('too-large', FILE_TOO_LARGE);
  let top: unknown;
  try {
    top = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  } catch {
    return refused('not-results', FILE_NOT_RESULTS);
  }
  if (!isObject(top)) return refused('not-results', FILE_NOT_RESULTS);
  // A later version is free to change all the rest.
  if (top.format !== RESULTS_FORMAT) return refused('other-kind', FILE_OTHER_KIND);

  try {
    const file = entry('file', top, '');
    const version = file.need('version');
    if (!Number.isInteger(version) || Number(version) < 1) {
      throw new Malformed('the version of the file is not a whole number');
    }
    if (Number(version) > KNOWN_RESULTS_VERSION) return refused('newer-version', FILE_NEWER_VERSION);
    return { ok: true, file: readFile(file, Number(version)) };
  } catch (error) {
    if (!(error instanceof Malformed)) throw error;
    return refused('malformed', fileMalformed(error.message));
  }
}

function readFile(file: Entry<'file'>, version: number): ResultsFile {
  const made = file.need('made_by');
  if (!isObject(made)) throw file.wrong('made_by', 'is not written as it should be');
  const maker = entry('maker', made, '');
  const madeBy = {
    program: maker.text('program', 1, 100),
    programVersion: maker.text('program_version', 1, 40),
    schema: Number(maker.check('schema', (schema) => Number.isInteger(schema), 'is not a whole number')),
  };
  const madeAt = file.instant('made_at');
  const classes = file.list('classes', MOST_CLASSES, 1);
  const seen: Seen = { classIds: new Set(), examTitles: new Map() };
  return { version, madeBy, madeAt, classes: classes.map((value, index) => readClass(value, index, seen)) };
}

/** What must not come twice in one file. */
interface Seen {
  classIds: Set<string>;
  examTitles: Map<string, string>;
}

function readClass(value: unknown, index: number, seen: Seen): ExamClass {
  const position = `the ${ordinal(index + 1)} class`;
  if (!isObject(value)) throw new Malformed(`${position} is not written as a class`);
  const unnamed = entry('class', value, at(position));
  const examClassId = unnamed.id('exam_class_id');
  if (seen.classIds.has(examClassId)) {
    throw new Malformed('two classes carry the same identifier, so Orvane cannot tell them apart');
  }
  seen.classIds.add(examClassId);
  unnamed.idOrNull('class_key');
  const name = unnamed.text('name', 1, 200);

  const examClass = entry('class', value, at(`the class “${name}”`));
  const term = examClass.need('term') === null ? null : examClass.text('term', 0, 200);
  const students = new Map<string, ExamStudent>();
  examClass.list('students', MOST_IN_A_CLASS).forEach((student, place) => {
    const read = readStudent(student, place, examClass.where, students);
    students.set(read.examStudentId, read);
  });
  const exams = examClass
    .list('exams', MOST_IN_A_CLASS)
    .map((exam, place) => readExam(exam, place, { name, students }, seen.examTitles));
  return { examClassId, name, term, students: [...students.values()], exams };
}

function readStudent(
  value: unknown,
  index: number,
  where: string,
  earlier: ReadonlyMap<string, ExamStudent>,
): ExamStudent {
  if (!isObject(value)) {
    throw new Malformed(`${where}the ${ordinal(index + 1)} student is not written as a student`);
  }
  const student = entry('student', value, where);
  const examStudentId = student.id('exam_student_id');
  student.idOrNull('key');
  const name = student.text('name', 1, 200);
  const first = earlier.get(examStudentId);
  if (first) {
    throw new Malformed(
      `${where}${first.name} and ${name} carry the same identifier, so Orvane cannot tell them apart`,
    );
  }
  const onList = student.need('on_list');
  if (typeof onList !== 'boolean') {
    throw new Malformed(`${where}it is not clear whether ${name} is on the list`);
  }
  return { examStudentId, name, onList };
}

interface ClassOfExam {
  name: string;
  students: ReadonlyMap<string, ExamStudent>;
}

function readExam(value: unknown, index: number, examClass: ClassOfExam, titles: Map<string, string>): Exam {
  const inClass = `“${examClass.name}”`;
  const position = `the ${ordinal(index + 1)} exam`;
  if (!isObject(value)) throw new Malformed(`${at(inClass)}${position} is not written as an exam`);
  const untitled = entry('exam', value, at(`${position} for ${inClass}`));
  const examId = untitled.id('exam_id');
  const title = untitled.text('title', 1, 500);
  // The gradebook keeps no blanks around a name, so this one would be none.
  if (title.trim() === '') throw untitled.wrong('title', 'is empty');

  const other = titles.get(examId);
  if (other !== undefined) {
    throw new Malformed(
      `${quoted(title)} and “${other}” carry the same identifier, so Orvane cannot tell them apart`,
    );
  }
  titles.set(examId, title);

  const called = `${quoted(title)} for ${inClass}`;
  const exam = entry('exam', value, at(called));
  const givenOn = exam.need('given_on');
  if (typeof givenOn !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(givenOn)) {
    throw new Malformed(`${called} has a date that is not written as a date`);
  }
  if (!isRealDate(givenOn)) {
    throw new Malformed(`${called} is dated ${givenOn}, which is not a real date`);
  }
  const startedAt = exam.instant('started_at');
  const state = EXAM_STATES.find((known) => known === exam.need('state'));
  if (!state) throw new Malformed(`${called} is neither open nor finished`);
  const pointsPossible = exam.pointsText('points_possible');

  const results = new Map<string, ExamResult>();
  exam.list('results', MOST_IN_A_CLASS).forEach((result, place) => {
    const read = readResult(result, place, exam.where, examClass.students);
    if (results.has(read.examStudentId)) {
      const student = examClass.students.get(read.examStudentId);
      throw new Malformed(`${exam.where}${student?.name} has two results`);
    }
    results.set(read.examStudentId, read);
  });
  for (const [id, { name }] of examClass.students) {
    if (!results.has(id)) {
      throw new Malformed(
        `${exam.where}${name} has no result, and every exam must carry one result for each student in the class`,
      );
    }
  }
  return { examId, title, givenOn, startedAt, state, pointsPossible, results: [...results.values()] };
}

function readResult(
  value: unknown,
  index: number,
  where: string,
  students: ReadonlyMap<string, ExamStudent>,
): ExamResult {
  if (!isObject(value)) {
    throw new Malformed(`${where}the ${ordinal(index + 1)} result is not written as a result`);
  }
  const result = entry('result', value, where);
  const examStudentId = result.id('exam_student_id');
  const name = students.get(examStudentId)?.name;
  if (name === undefined) throw new Malformed(`${where}a result names a student who is not in the class`);

  const status = RESULT_STATUSES.find((known) => known === result.need('status'));
  if (!status) {
    throw new Malformed(`${where}the result for ${name} is none of finished, not finished or did not sit`);
  }
  const hasPoints = result.need('earned') !== null;
  const isGraded = result.need('graded_possible') !== null;
  if (status === 'absent' && hasPoints) {
    throw new Malformed(`${where}${name} is marked as not sitting the exam but has points`);
  }
  if (status === 'completed' && !hasPoints) {
    throw new Malformed(`${where}${name} is marked as finished but has no points`);
  }
  if (hasPoints !== isGraded) {
    throw new Malformed(
      `${where}${name} has points without the points graded so far, or the other way round`,
    );
  }
  return {
    examStudentId,
    status,
    earned: hasPoints ? result.pointsText('earned', name) : null,
    gradedPossible: isGraded ? result.pointsText('graded_possible', name) : null,
    pendingPoints: result.pointsText('pending_points', name),
    adjustmentPoints: result.pointsText('adjustment_points', name, 'signed'),
    pointsPossible: result.pointsText('points_possible', name),
    version: result.need('version') === null ? null : result.text('version', 1, 40),
  };
}

const at = (place: string) => `in ${place}, `;

/** "1st", "12th", "23rd" */
function ordinal(position: number): string {
  const isTeen = Math.floor(position / 10) % 10 === 1;
  return `${position}${(!isTeen && ['th', 'st', 'nd', 'rd'][position % 10]) || 'th'}`;
}

function isObject(value: unknown): value is Values {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
