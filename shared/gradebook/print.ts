import type { CellValue } from '../grades/math';
import type { NamedChild } from '../roster/print';

/** What the printed documents of the gradebook are made of. */
export interface GradebookDocuments {
  'gradebook-print': {
    payload: { 'ID-GN': string[]; 'ID-LN': string[]; GRD: ClassGrades };
    params: { sectionName: string; subjectName: string; periodLabel: string; generatedOn: string };
  };
  'grade-summary': {
    payload: { 'ID-GN': NamedChild; GRD: StudentGrades };
    params: { periodLabel: string; generatedOn: string };
  };
}

/** One subject of a class. */
export interface ClassGrades {
  assignments: { id: string; name: string; pointsPossible: number }[];
  rows: ClassGradesRow[];
  scaleName: string;
}

export interface ClassGradesRow {
  goesBy: string;
  legalName: string;
  /** One for each assignment, in their order. */
  cells: (CellValue & { assignmentId: string })[];
  /** "91.5", or null without a grade. */
  periodGrade: string | null;
  /** The band of that grade, such as "A". */
  periodLabel: string | null;
}

/** One child in every subject. */
export interface StudentGrades {
  subjects: StudentSubject[];
}

export interface StudentSubject {
  subjectName: string;
  sectionName: string;
  grade: string | null;
  label: string | null;
  categories: { name: string; value: string | null; dropped: number }[];
  assignments: (CellValue & { name: string; dueDate: string; pointsPossible: number })[];
}
