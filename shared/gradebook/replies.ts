import type { CsvReply } from '../export/csv';
import type { AssignmentColumnStats, GradeCategory, Score, SubjectGradeConfig } from '../grades/math';
import type { DisplayScale, RenderedGrade } from '../grades/scales';
import type { StudentName } from '../roster/names';
import type { Subject } from '../year/replies';

export interface Assignment {
  id: string;
  subject_id: string;
  category_id: string | null;
  grading_period_id: string;
  name: string;
  assigned_date: string;
  due_date: string;
  /** In hundredths of a point. If 0, the assignment is pure extra credit. */
  points_possible: number;
  description: string | null;
  sort: number;
}

export interface RemovedAssignmentRow {
  id: string;
  name: string;
  gradingPeriodId: string;
  voidedAt: string;
  voidReason: string;
  scoreCount: number;
}

/** A stored score. Blank cells have no entry. */
export interface GridCell extends Score {
  studentId: string;
  assignmentId: string;
}

export interface GradeGridData {
  subjectId: string;
  scale: DisplayScale;
  config: SubjectGradeConfig;
  students: (StudentName & { id: string })[];
  assignments: Assignment[];
  cells: GridCell[];
  studentGrades: { studentId: string; rendered: RenderedGrade }[];
  assignmentStats: AssignmentColumnStats[];
}

export interface AssignmentRemovalPreview {
  assignmentId: string;
  assignmentName: string;
  countedRemoved: number;
  notCounted: { excused: number; notAssessed: number; missingExcluded: number };
  /** The students whose shown grade would change. Each grade is a text such as "75.0% (C)" or "no grade". */
  changes: { studentId: string; studentName: string; before: string; after: string }[];
  studentsChecked: number;
}

export interface MissingWorkRow {
  studentId: string;
  studentName: string;
  subjectId: string;
  subjectName: string;
  assignmentId: string;
  assignmentName: string;
  dueDate: string;
  ageInSchoolDays: number;
}

export type Trend = 'up' | 'down' | 'flat';

export interface CategoryLine {
  categoryId: string;
  name: string;
  /** With one decimal and no percent sign. Null if the category did not count. */
  appliedWeightPercent: string | null;
  rendered: RenderedGrade;
  droppedCount: number;
}

export interface AssignmentLine extends Score {
  assignmentId: string;
  name: string;
  dueDate: string;
  pointsPossible: number;
}

export interface SubjectAcademics {
  sectionId: string;
  sectionName: string;
  subjectId: string;
  subjectName: string;
  scaleName: string;
  current: RenderedGrade;
  previous: RenderedGrade;
  trend: Trend | null;
  yearToDate: RenderedGrade;
  categories: CategoryLine[];
  assignments: AssignmentLine[];
  /** All grading periods of the year, sorted by date. */
  periodSeries: { periodId: string; label: string; rendered: RenderedGrade }[];
}

export interface AcademicsSummary {
  studentId: string;
  yearId: string;
  gradingPeriodId: string;
  subjects: SubjectAcademics[];
  sections: { id: string; name: string }[];
  multiSection: boolean;
}

/** The reply of each channel. */
export interface GradebookReplies {
  'subject:list': { subjects: Subject[] };
  'grade:grid': GradeGridData;
  'grade:set-scores': { written: number };
  'grade:create-assignment': Assignment;
  /** Undefined if the assignment was removed. */
  'grade:update-assignment': Assignment | undefined;
  'grade:preview-void-assignment': AssignmentRemovalPreview;
  'grade:void-assignment': { ok: true };
  'grade:removed-assignments': { assignments: RemovedAssignmentRow[] };
  'grade:move-assignment-period': { ok: true };
  'grade:copy-assignment': Assignment;
  'grade:config': { config: SubjectGradeConfig; scale: DisplayScale };
  'grade:update-config': SubjectGradeConfig;
  'grade:create-category': GradeCategory;
  'grade:update-category': { ok: true };
  'grade:missing-work': { rows: MissingWorkRow[] };
  'grade:export-csv': CsvReply;
  'grade:academics': AcademicsSummary;
}
