import type { ExistingStudent } from './csv-import';
import type { HealthFlagType } from './kinds';
import type { StudentName } from './names';

export interface Student extends StudentName {
  id: string;
  pronunciation: string | null;
  date_of_birth: string | null;
  gender: string | null;
  school_id: string | null;
  notes_to_self: string | null;
  photo_blob_id: string | null;
  /** 0 when removed from the roster or merged into another record. */
  active: 0 | 1;
}

export interface FoundStudent extends Student {
  /** The name of the child's class. Only set if another child with the same name was found as well. */
  section?: string;
  /** Whether the child is in the class whose children come first. */
  isHere?: boolean;
}

export type HealthSeverity = 'critical' | 'caution' | 'info';

export interface RosterRow extends Student {
  health_severity: HealthSeverity | null;
  birthday_this_week: 0 | 1;
}

export interface HealthFlag {
  id: string;
  student_id: string;
  flag_type: HealthFlagType;
  description: string;
  action: string | null;
  severity: HealthSeverity;
}

/** The critical flags, which no screen about the child may hide. */
export interface HealthBanner {
  show: boolean;
  flags: HealthFlag[];
  lines: string[];
}

export interface StudentSection {
  section_id: string;
  name: string;
  year_id: string;
  join_date: string;
  leave_date: string | null;
}

export type NoteKind = 'observation' | 'private';

export interface StudentNote {
  id: string;
  student_id: string;
  year_id: string;
  kind: NoteKind;
  body: string;
  noted_on: string;
  has_unresolved_mention: 0 | 1;
}

export interface StudentProfile {
  student: Student;
  /** Differs from the name of any other child in the classes of the year. */
  name: string;
  healthBanner: HealthBanner;
  healthFlags: HealthFlag[];
  sections: StudentSection[];
  notes: StudentNote[];
  duplicateEra: boolean;
  approximateTallyLabel: string | null;
}

export interface FormerStudent extends StudentName {
  id: string;
  voided_at: string;
  void_reason: string;
  section_id: string;
  section_name: string;
  /** The school year of the class `section_id`. It is an earlier one if the child was removed in an earlier year. */
  year_id: string;
  section_live: boolean;
}

export interface RemovalCounts {
  scores: number;
  averagesChanging: number;
  attendanceDays: number;
  behaviorEntries: number;
  healthFlags: number;
  notes: number;
  files: number;
  removedFilesKept: number;
  adults: number;
  designations: number;
  accommodations: number;
  familyNotes: number;
  contactEntries: number;
}

export interface MergeReviewItem {
  table: string;
  indexName: string;
  policy: 'manual-review';
  rowCount: number;
  description: string;
}

export interface MergeResult {
  mergeLogId: string;
  survivorId: string;
  mergedId: string;
  reparented: Record<string, number>;
  droppedDuplicates: Record<string, number>;
  selfReferences: Record<string, number>;
}

type Done = { ok: true };

/** The reply of each channel. */
export interface RosterReplies {
  'roster:list': { students: RosterRow[] };
  'student:get': StudentProfile;
  'student:create': Student;
  'student:update': Student | undefined;
  'student:void': Done;
  'student:search': { students: FoundStudent[] };
  'student:enroll': Done;
  'student:former-list': { students: FormerStudent[] };
  'student:restore': Done;
  'student:removal-preview': RemovalCounts;
  'health:add': HealthFlag;
  'note:add': StudentNote;
  'note:edit': StudentNote;
  'import:existing': { existing: ExistingStudent[] };
  'import:commit': { batchId: string; created: string[] };
  'merge:preview': {
    survivor: Student | undefined;
    merged: Student | undefined;
    /** The names as in the class lists. Two records of one child mostly have the same name, so each name has a number. */
    survivorName: string;
    mergedName: string;
    willDrop: { table: string; count: number }[];
    /** The days on which the merged record says more about the child being away. If absent, there are none. */
    absencesLost?: string[];
    needsReview: MergeReviewItem[];
    canMerge: boolean;
  };
  'merge:apply': MergeResult;
}
