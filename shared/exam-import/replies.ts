import type { ImportPlan } from './plan';
import type { HoldingPlace, ImportSummary } from './sentences';

export interface ImportPreview {
  plan: ImportPlan;
  /** So many scores were written, read back and found as planned, before all was taken back. */
  verified: number;
}

/** A results file that main holds open. */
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

/** What the teacher said that a student of the results files is. */
export interface RememberedMatch {
  linkId: string;
  /** As the newest file names them; null for a match from before such names were kept. */
  fileName: string | null;
  studentName: string;
  matchedAt: string;
  retired: { at: string; reason: string } | null;
  /** Where the child still holds the very points that came in. */
  holding: HoldingPlace[];
}

export interface RememberedClass {
  examClassId: string;
  name: string | null;
  term: string | null;
  /** Which class it is in the school year in progress. */
  className: string | null;
  live: RememberedMatch[];
  retired: RememberedMatch[];
  /** Children whom two or more live matches lead to, since their records were merged. */
  shared: { studentName: string; fileNames: string[] }[];
}

export interface RememberedList {
  classes: RememberedClass[];
}

/** What each channel of this feature answers. */
export interface ExamImportReplies {
  'exam-import:open': { cancelled: true } | ({ cancelled: false } & OpenedResults);
  'exam-import:preview': ImportPreview;
  'exam-import:apply': BroughtIn;
  'exam-import:close': { ok: true };
  'exam-remembered:list': RememberedList;
  'exam-remembered:retire': RememberedList;
}
