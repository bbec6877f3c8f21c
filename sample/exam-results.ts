import { readResultsFile } from '../main/exam-import/read-file';
import type { ResultsFile } from '../main/exam-import/results-file-types';

/** Makes results files like those of the exam program. Tests and the sample only give the values that matter to them. */

export interface GivenClass {
  id: string;
  name: string;
  term?: string | null;
  students: { id: string; name: string; onList?: boolean }[];
  exams: GivenExam[];
}

export interface GivenExam {
  id: string;
  title: string;
  givenOn?: string;
  worth?: string;
  /** One result for each of `students`: the points, null if absent, or the fields that differ from a complete result. */
  results: (string | null | Record<string, unknown>)[];
}

export function resultsFile(classes: readonly GivenClass[], madeAt = '2026-10-13T19:30:00Z') {
  return {
    format: 'tarnlet-results',
    version: 1,
    made_by: { program: 'Quennet', program_version: '3.2.0', schema: 14 },
    made_at: madeAt,
    classes: classes.map(({ id, name, term = null, students, exams }) => ({
      exam_class_id: id,
      class_key: null,
      name,
      term,
      students: students.map((student) => ({
        exam_student_id: student.id,
        key: null,
        name: student.name,
        on_list: student.onList ?? true,
      })),
      exams: exams.map((exam) => examOf(exam, students)),
    })),
  };
}

function examOf(
  { id, title, givenOn = '2026-10-01', worth = '40', results }: GivenExam,
  students: GivenClass['students'],
) {
  const whole = {
    status: 'completed',
    graded_possible: worth,
    pending_points: '0',
    adjustment_points: '0',
    points_possible: worth,
    version: 'A',
  };
  const absent = { ...whole, status: 'absent', earned: null, graded_possible: null };
  return {
    exam_id: id,
    title,
    given_on: givenOn,
    started_at: `${givenOn}T14:05:00Z`,
    state: 'finished',
    points_possible: worth,
    results: students.map((student, index) => {
      const given = results[index] ?? null;
      const result = typeof given === 'string' ? { ...whole, earned: given } : (given ?? absent);
      return { exam_student_id: student.id, ...whole, ...result };
    }),
  };
}

export const asBytes = (file: object): Uint8Array => new TextEncoder().encode(JSON.stringify(file));

/** Makes a results file and reads it as the program does. */
export function readResults(classes: readonly GivenClass[], madeAt?: string): ResultsFile {
  const read = readResultsFile(asBytes(resultsFile(classes, madeAt)));
  if (!read.ok) throw new Error(read.refusal.sentence);
  return read.file;
}
