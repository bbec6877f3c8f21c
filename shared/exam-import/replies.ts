import type { ImportPlan } from './plan';
import type { HoldingPlace, ImportSummary } from './sentences';

export interface ImportPreview {
  plan: ImportPlan;
  /** The number of scores that were written as a trial, read back and found correct. The trial was then undone. */
  verified: number;
}

/** A results file that is open in the main process. */
export interface OpenedResults {
  token: string;
  /** Without its folder. */
  fileName: string;
  preview: ImportPreview;
}

export interface BroughtIn {
  summary: string;
  aboutTheFile: string;
  written: ImportSummary;
}

/** A student of the results files, and the child with whom the teacher matched this student. */
export interface RememberedMatch {
  linkId: string;
  /** The student's name in the newest file. Null for old matches, from before names were stored. */
  fileName: string | null;
  studentName: string;
  matchedAt: string;
  retired: { at: string; reason: string } | null;
  /** The assignments in which the child still has exactly the points that were imported. */
  holding: HoldingPlace[];
}

export interface RememberedClass {
  examClassId: string;
  name: string | null;
  term: string | null;
  /** The class in the gradebook, for the current school year. Null if the teacher has not chosen it yet. */
  className: string | null;
  live: RememberedMatch[];
  retired: RememberedMatch[];
  /** Children who are matched with several students of the results files, because records of the child were merged. */
  shared: { studentName: string; fileNames: string[] }[];
}

export interface RememberedList {
  classes: RememberedClass[];
}

/** The reply of each channel of this feature. */
export interface ExamImportReplies {
  'exam-import:open': { cancelled: true } | ({ cancelled: false } & OpenedResults);
  'exam-import:preview': ImportPreview;
  'exam-import:apply': BroughtIn;
  'exam-import:close': { ok: true };
  'exam-remembered:list': RememberedList;
  'exam-remembered:retire': RememberedList;
}
