import type { CellValue } from '../grades/math';
import type { NamedChild } from '../roster/print';

/** The data of the documents that the gradebook prints. */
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

/** The scores and grades of a class in one subject. */
export interface ClassGrades {
  assignments: { id: string; name: string; pointsPossible: number }[];
  rows: ClassGradesRow[];
  scaleName: string;
}

export interface ClassGradesRow {
  goesBy: string;
  legalName: string;
  /** One cell for each assignment, in the order of `assignments`. */
  cells: (CellValue & { assignmentId: string })[];
  /** Such as "91.5". Null if there is no grade. */
  periodGrade: string | null;
  /** The band of that grade, such as "A". */
  periodLabel: string | null;
}

/** The scores and grades of one child in all subjects. */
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
