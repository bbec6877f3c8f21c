import type { CellValue } from '../grades/math';

/** The grades of one subject of a class, as its printed grid carries them. */
export interface ClassGrades {
  assignments: { id: string; name: string; pointsPossible: number }[];
  rows: ClassGradesRow[];
  scaleName: string;
}

export interface ClassGradesRow {
  goesBy: string;
  legalName: string;
  cells: (CellValue & { assignmentId: string })[];
  /** "91.5", or null without a grade. */
  periodGrade: string | null;
  /** The band of that grade, such as "A". */
  periodLabel: string | null;
}

/** The grades of one child in every subject. */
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

/** What the builders tell each page beside the grades. */
export type ClassGradesParams = {
  sectionName: string;
  subjectName: string;
  periodLabel: string;
  generatedOn: string;
};

export type StudentGradesParams = Pick<ClassGradesParams, 'periodLabel' | 'generatedOn'>;
