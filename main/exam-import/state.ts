import type { RosterChild } from '#shared/exam-import/plan';
import type { GradingMode, ScoreStatus } from '#shared/grades/math';
import { displayName, displayNames, legalName } from '#shared/roster/names';
import { type PeriodShape, toShape } from '#shared/year-rules';
import { type Db, sql } from '../db/sql';
import { activeYear, listPeriods, listSections, listSubjects } from '../db/year';
import { ensureSubjectConfig, readScale, readSubjectConfig } from '../gradebook';
import { aliasSetsFor, classRoll, displayNamesInYear } from '../roster';
import type { ResultsFile } from './results-file';

/** What the gradebook holds, and what earlier imports remember about the classes and exams of one file. */
export interface ImportState {
  /** The one in progress. Without it all the rest is empty. */
  year: (PeriodShape & { id: string }) | null;
  classes: GradebookClass[];
  /** By date. */
  periods: (PeriodShape & { id: string })[];
  /** Of this year, those to a class that has been removed included. One that left nothing behind is asked for again. */
  ties: { examClassId: string; sectionId: string; sectionName: string }[];
  /** The matches that stand, each leading to the surviving record of a child. */
  studentLinks: StudentLink[];
  examLinks: ExamLink[];
  /** Of the linked assignments: what a cell holds, and what an import wrote there last. */
  cells: (Cell & { earned: number | null; status: ScoreStatus | null })[];
  imported: (Cell & { earned: number })[];
  newest: { examClassId: string; madeAt: string }[];
  /** Of a child in a class of the year or in a match, told apart from a namesake; empty when the record is gone. */
  nameOf: (studentId: string) => string;
}

export interface GradebookClass {
  sectionId: string;
  name: string;
  roster: Omit<RosterChild, 'taken' | 'takenBy'>[];
  subjects: {
    subjectId: string;
    name: string;
    mode: GradingMode;
    categories: { categoryId: string; name: string }[];
    marks: boolean;
  }[];
  lastPlaced: LastPlaced | null;
}

/** Where the last exam brought in for a class is now. */
interface LastPlaced {
  subjectId: string;
  categoryId: string | null;
}

interface StudentLink {
  examClassId: string;
  examStudentId: string;
  studentId: string;
}

/** An exam that has become an assignment, the assignment as it is now, and what an import wrote to it last. */
export interface ExamLink {
  examId: string;
  examClassId: string;
  assignmentId: string;
  importedTitle: string;
  importedPointsPossible: number;
  name: string;
  pointsPossible: number;
  voided: boolean;
  yearOpen: boolean;
  yearLabel: string;
  sectionId: string;
  className: string;
  subjectName: string;
  periodLabel: string;
  assignedDate: string;
}

interface Cell {
  assignmentId: string;
  studentId: string;
}

/** Without an assignment or a matched child in its class, a `tie` was a slip that would shut the right class out. */
export const TIE_HOLDS = `(
  EXISTS (SELECT 1 FROM exam_assignment_link AS link
          JOIN assignment ON assignment.id = link.assignment_id JOIN subject ON subject.id = assignment.subject_id
          WHERE link.exam_class_id = tie.exam_class_id AND subject.section_id = tie.section_id
            AND assignment.voided_at IS NULL)
  OR EXISTS (SELECT 1 FROM exam_student_link AS link
             JOIN student ON student.id = link.student_id JOIN enrollment ON enrollment.student_id = student.id
             WHERE link.exam_class_id = tie.exam_class_id AND enrollment.section_id = tie.section_id
               AND link.voided_at IS NULL AND enrollment.voided_at IS NULL AND student.voided_at IS NULL))`;

const NOTHING: ImportState = {
  year: null,
  classes: [],
  periods: [],
  ties: [],
  studentLinks: [],
  examLinks: [],
  cells: [],
  imported: [],
  newest: [],
  nameOf: () => '',
};

/** Gives a subject its grading setup if the gradebook has not met it yet, as its own lists do. */
export function readImportState(db: Db, file: ResultsFile): ImportState {
  const year = activeYear(db);
  if (!year) return NOTHING;

  const classes = listSections(db, year.id).map(({ id, name }) => readClass(db, id, name));
  const examClasses = JSON.stringify(file.classes.map(({ examClassId }) => examClassId));
  const exams = file.classes.flatMap((examClass) => examClass.exams.map(({ examId }) => examId));
  const studentLinks = readStudentLinks(db, examClasses);
  const examLinks = readExamLinks(db, JSON.stringify(exams));
  const assignments = JSON.stringify(examLinks.map(({ assignmentId }) => assignmentId));

  return {
    year: { id: year.id, ...toShape(year) },
    classes,
    periods: listPeriods(db, year.id).map((period) => ({ id: period.id, ...toShape(period) })),
    ties: sql<ImportState['ties'][number]>(
      db,
      `SELECT tie.exam_class_id AS examClassId, section.id AS sectionId, section.name AS sectionName
       FROM exam_class_link AS tie JOIN section ON section.id = tie.section_id
       WHERE tie.year_id = ? AND tie.exam_class_id IN (SELECT value FROM json_each(?)) AND ${TIE_HOLDS}`,
    ).all(year.id, examClasses),
    studentLinks,
    examLinks,
    cells: onePerChild(
      db,
      sql<ImportState['cells'][number]>(
        db,
        `SELECT assignment_id AS assignmentId, student_id AS studentId, earned, status FROM score
         WHERE assignment_id IN (SELECT value FROM json_each(?))`,
      ).all(assignments),
    ),
    imported: onePerChild(
      db,
      sql<ImportState['imported'][number]>(
        db,
        `SELECT assignment_id AS assignmentId, student_id AS studentId, earned FROM exam_score_import
         WHERE assignment_id IN (SELECT value FROM json_each(?))`,
      ).all(assignments),
    ),
    newest: sql<ImportState['newest'][number]>(
      db,
      `SELECT exam_class_id AS examClassId, made_at AS madeAt FROM exam_class_newest
       WHERE exam_class_id IN (SELECT value FROM json_each(?))`,
    ).all(examClasses),
    nameOf: displayNamesInYear(
      db,
      year.id,
      studentLinks.map(({ studentId }) => studentId),
    ),
  };
}

function readClass(db: Db, sectionId: string, name: string): GradebookClass {
  return {
    sectionId,
    name,
    roster: roster(db, sectionId),
    subjects: listSubjects(db, sectionId).map((subject) => {
      ensureSubjectConfig(db, subject.id);
      const { mode, categories } = readSubjectConfig(db, subject.id);
      return {
        subjectId: subject.id,
        name: subject.name,
        mode,
        categories: categories.map((category) => ({ categoryId: category.id, name: category.name })),
        marks: readScale(db, subject.id).kind === 'mark',
      };
    }),
    lastPlaced: lastPlaced(db, sectionId),
  };
}

/** The children of a class, those of the gradebook's grid and by the names that they have there. */
export function roster(db: Db, sectionId: string): GradebookClass['roster'] {
  const children = classRoll(db, sectionId);
  const names = displayNames(children);
  return children.map((child) => ({
    studentId: child.id,
    name: names.get(child.id) ?? '',
    goesBy: displayName(child),
    legalName: legalName(child),
  }));
}

/** All that came in with one press is equally new: then the last exam given decides. */
export function lastPlaced(db: Db, sectionId: string): LastPlaced | null {
  const last = sql<LastPlaced>(
    db,
    `SELECT assignment.subject_id AS subjectId, assignment.category_id AS categoryId
     FROM exam_assignment_link AS link
     JOIN assignment ON assignment.id = link.assignment_id JOIN subject ON subject.id = assignment.subject_id
     WHERE subject.section_id = ? AND assignment.voided_at IS NULL
     ORDER BY link.created_at DESC, assignment.assigned_date DESC, assignment.name DESC, link.id DESC LIMIT 1`,
  ).get(sectionId);
  return last ?? null;
}

function readStudentLinks(db: Db, examClasses: string): StudentLink[] {
  const links = sql<StudentLink>(
    db,
    `SELECT exam_class_id AS examClassId, exam_student_id AS examStudentId, student_id AS studentId
     FROM exam_student_link
     WHERE voided_at IS NULL AND exam_class_id IN (SELECT value FROM json_each(?))
     ORDER BY created_at, id`,
  ).all(examClasses);
  const survivorOf = survivors(db, links);
  return links.map((link) => ({ ...link, studentId: survivorOf(link.studentId) }));
}

function readExamLinks(db: Db, exams: string): ExamLink[] {
  const links = sql<Omit<ExamLink, 'voided' | 'yearOpen'> & { voided: 0 | 1; yearOpen: 0 | 1 }>(
    db,
    `SELECT link.exam_id AS examId, link.exam_class_id AS examClassId, link.assignment_id AS assignmentId,
            link.imported_title AS importedTitle, link.imported_points_possible AS importedPointsPossible,
            assignment.name, assignment.points_possible AS pointsPossible,
            assignment.voided_at IS NOT NULL AS voided,
            school_year.status = 'active' AND school_year.voided_at IS NULL AS yearOpen,
            school_year.label AS yearLabel, section.id AS sectionId, section.name AS className,
            subject.name AS subjectName, grading_period.label AS periodLabel,
            assignment.assigned_date AS assignedDate
     FROM exam_assignment_link AS link
     JOIN assignment ON assignment.id = link.assignment_id
     JOIN school_year ON school_year.id = assignment.year_id
     JOIN subject ON subject.id = assignment.subject_id
     JOIN section ON section.id = subject.section_id
     JOIN grading_period ON grading_period.id = assignment.grading_period_id
     WHERE link.exam_id IN (SELECT value FROM json_each(?))`,
  ).all(exams);
  return links.map((link) => ({ ...link, voided: link.voided === 1, yearOpen: link.yearOpen === 1 }));
}

/** Each cell under the surviving record of its child, whose own row comes before that of a merged one. */
function onePerChild<Row extends Cell>(db: Db, rows: Row[]): Row[] {
  const survivorOf = survivors(db, rows);
  const cells = new Map<string, Row>();
  for (const row of rows) {
    const studentId = survivorOf(row.studentId);
    const cell = `${row.assignmentId} ${studentId}`;
    if (studentId === row.studentId || !cells.has(cell)) cells.set(cell, { ...row, studentId });
  }
  return [...cells.values()];
}

/** For the children of many rows at once: the record that each of them has now. */
export function survivors(db: Db, rows: readonly { studentId: string }[]): (studentId: string) => string {
  const sets = aliasSetsFor(db, [...new Set(rows.map(({ studentId }) => studentId))]);
  return (studentId) => sets.get(studentId)?.[0] ?? studentId;
}
