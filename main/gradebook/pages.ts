import type { StudentSubject } from '#shared/gradebook/print';
import { periodGrade } from '#shared/grades/math';
import { renderGrade } from '#shared/grades/scales';
import type { DocumentData } from '#shared/print/templates';
import { goesBy, legalNames, type StudentName } from '#shared/roster/names';
import { todayIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { listSubjects, periodLabel, sectionName } from '../db/year';
import { classRoll, listPlacesInYear } from '../roster';
import { classesOfStudent, subjectsOfPeriod } from './classes-of-student';
import {
  type AssignmentScore,
  findSetup,
  type GradingSetup,
  readScale,
  readSubjectConfig,
  scoredAssignmentsFor,
  scoredAssignmentsForClass,
} from './store';

/** Returns the scores and grades of a class in one subject and grading period, for the same children as the score grid. */
export function gradebookPrintData(
  db: Db,
  sectionId: string,
  subjectId: string,
  gradingPeriodId: string,
): DocumentData<'gradebook-print'> {
  const config = readSubjectConfig(db, subjectId);
  const scale = readScale(db, subjectId);
  const students = classRoll(db, sectionId);
  const { assignments, scored } = scoredAssignmentsForClass(
    db,
    subjectId,
    students.map((student) => student.id),
    gradingPeriodId,
  );
  const nameOf = legalNames(students);
  const rows = students.map((student) => {
    const scores = scored.get(student.id) ?? [];
    const { percentText, label } = renderGrade(periodGrade(scores, config).grade, scale);
    return {
      goesBy: goesBy(student),
      legalName: nameOf(student.id),
      cells: scores.map(({ record, score: { earned, status } }) => ({
        assignmentId: record.id,
        earned,
        status,
      })),
      periodGrade: percentText,
      periodLabel: label,
    };
  });
  return {
    payload: {
      'ID-GN': rows.map((row) => row.goesBy),
      'ID-LN': rows.map((row) => row.legalName),
      GRD: {
        assignments: assignments.map(({ id, name, points_possible }) => ({
          id,
          name,
          pointsPossible: points_possible,
        })),
        rows,
        scaleName: scale.name,
      },
    },
    params: {
      sectionName: sectionName(db, sectionId),
      subjectName: subjectName(db, subjectId),
      periodLabel: periodLabel(db, gradingPeriodId),
      generatedOn: todayIso(),
    },
  };
}

/** Returns a child's scores and grades in all subjects, except those that were never opened in the gradebook. */
export function gradeSummaryData(
  db: Db,
  studentId: string,
  yearId: string,
  gradingPeriodId: string,
): DocumentData<'grade-summary'> {
  const student = sql<StudentName>(
    db,
    'SELECT first_name, last_name, preferred_name FROM student WHERE id = ?',
  ).get(studentId);
  const isNamed = subjectsOfPeriod(db, studentId, yearId, gradingPeriodId);
  const subjects = classesOfStudent(db, [studentId], yearId).flatMap((section) =>
    listSubjects(db, section.id).flatMap((subject) => {
      const setup = findSetup(db, subject.id);
      if (!setup) return [];
      const scores = scoredAssignmentsFor(db, subject.id, studentId, gradingPeriodId);
      const detail = gradeDetail(scores, setup);
      return isNamed({ ...detail, sectionId: section.id })
        ? [{ subjectName: subject.name, sectionName: section.name, ...detail }]
        : [];
    }),
  );
  return {
    payload: {
      'ID-GN': {
        goesBy: student ? goesBy(student) : '',
        listPlace: listPlacesInYear(db, yearId, todayIso())(studentId),
      },
      GRD: { subjects },
    },
    params: { periodLabel: periodLabel(db, gradingPeriodId), generatedOn: todayIso() },
  };
}

function gradeDetail(
  scores: AssignmentScore[],
  { config, scale }: GradingSetup,
): Omit<StudentSubject, 'subjectName' | 'sectionName'> {
  const period = periodGrade(scores, config);
  const { percentText, label } = renderGrade(period.grade, scale);
  return {
    grade: percentText,
    label,
    categories: period.categories.map(({ categoryId, average, droppedCount }) => ({
      name: config.categories.find((category) => category.id === categoryId)?.name ?? '',
      value: renderGrade(average, scale).percentText,
      dropped: droppedCount,
    })),
    assignments: scores.map(({ record, score: { earned, status } }) => ({
      name: record.name,
      dueDate: record.due_date,
      pointsPossible: record.points_possible,
      earned,
      status,
    })),
  };
}

const subjectName = (db: Db, subjectId: string): string =>
  sql<{ name: string }>(db, 'SELECT name FROM subject WHERE id = ?').get(subjectId)?.name ?? '';
