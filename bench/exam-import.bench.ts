import { randomUUID } from 'node:crypto';
import { withPendingChange } from '../main/db/preview';
import { type Db, sql } from '../main/db/sql';
import { activeYear, listPeriods, listSections, listSubjects } from '../main/db/year';
import { previewImport } from '../main/exam-import/import';
import { readResultsFile } from '../main/exam-import/read-file';
import { createAssignment, listCategories } from '../main/gradebook/store';
import { classRoll } from '../main/roster/class-list';
import { asBytes, resultsFile } from '../sample/exam-results';
import { withSample } from './database';
import { type Figure, median } from './figure';

const EXAMS = 20;
const ROUNDS = 21;

/** Measures the import of a whole term of exams, with only new scores. All questions of the import are answered. */
export default function examImport(): Figure[] {
  return withSample((db) => {
    const rooms = listSections(db, activeYear(db)?.id ?? '').map(({ id }, room) => ({
      id: `c-${room}`,
      sectionId: id,
      subjectId: listSubjects(db, id)[0]?.id ?? '',
      children: classRoll(db, id).map((child) => child.id),
    }));
    const { bytes, decisions } = termOfExams(db, rooms);
    const cells = rooms.flatMap((room) =>
      blankColumns(db, room).flatMap((assignmentId) =>
        room.children.map((studentId) => [assignmentId, studentId] as const),
      ),
    );
    return [
      {
        what: `Read and preview results: ${rooms.length} classes of ${rooms[0]?.children.length}, ${EXAMS} exams each`,
        value: median(ROUNDS, () => {
          const read = readResultsFile(bytes);
          if (!read.ok) throw new Error(read.refusal.sentence);
          const { verified } = previewImport(db, read.file, decisions);
          if (verified !== cells.length) throw new Error(`${verified} scores, and not ${cells.length}`);
        }),
        yardstick: { what: 'its rows, bare', value: median(ROUNDS, () => writeBare(db, cells)) },
        mark: { times: 3 },
      },
    ];
  });
}

interface Room {
  id: string;
  sectionId: string;
  subjectId: string;
  children: string[];
}

function termOfExams(db: Db, rooms: readonly Room[]) {
  const numbers = Array.from({ length: EXAMS }, (_, exam) => exam);
  const classes = rooms.map(({ id, children }) => ({
    id,
    name: `Class ${id}`,
    students: children.map((_, child) => ({ id: `s-${child}`, name: `Student ${child}` })),
    exams: numbers.map((exam) => ({
      id: `${id}-${exam}`,
      title: `Exam ${exam}`,
      results: children.map((_, child) => `${(child * 7 + exam) % 40}.5`),
    })),
  }));
  const decisions = {
    classes: rooms.map(({ id, sectionId }) => ({ examClassId: id, sectionId })),
    students: rooms.flatMap(({ id, children }) =>
      children.map((studentId, child) => ({ examClassId: id, examStudentId: `s-${child}`, studentId })),
    ),
    exams: rooms.flatMap(({ id, subjectId }) =>
      numbers.map((exam) => ({
        examId: `${id}-${exam}`,
        subjectId,
        categoryId: listCategories(db, subjectId)[0]?.id ?? null,
      })),
    ),
    useFile: [],
  };
  return { bytes: asBytes(resultsFile(classes)), decisions };
}

/** Adds empty assignments for the yardstick's scores, as many as the import creates. */
function blankColumns(db: Db, { subjectId }: Room): string[] {
  const [period] = listPeriods(db, activeYear(db)?.id ?? '');
  if (!period) return [];
  const { id: gradingPeriodId, year_id: yearId, start_date: assignedDate } = period;
  const exam = { subjectId, gradingPeriodId, yearId, assignedDate, name: 'Blank', pointsPossible: 4000 };
  return Array.from({ length: EXAMS }, () => createAssignment(db, exam).id);
}

/** The yardstick: writes and reads the same number of scores, without any checks or calculations. */
function writeBare(db: Db, cells: readonly (readonly [assignmentId: string, studentId: string])[]): void {
  const now = '2026-10-14T10:20:00';
  const write = () => {
    const score = sql(
      db,
      `INSERT INTO score (id, assignment_id, student_id, earned, late, created_at, updated_at)
       VALUES (?, ?, ?, ?, 0, ?, ?)`,
    );
    const imported = sql(
      db,
      `INSERT INTO exam_score_import (id, assignment_id, student_id, earned, imported_at) VALUES (?, ?, ?, ?, ?)`,
    );
    for (const [assignmentId, studentId] of cells) {
      score.run(randomUUID(), assignmentId, studentId, 3850, now, now);
      imported.run(randomUUID(), assignmentId, studentId, 3850, now);
    }
  };
  const read = sql(db, 'SELECT earned FROM score WHERE assignment_id = ? AND student_id = ?');
  withPendingChange(db, write, () => cells.map((cell) => read.get(...cell)));
}
