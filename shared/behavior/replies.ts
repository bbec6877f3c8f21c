import type { BehaviorKind, BehaviorSeverity } from './kinds';
import type { PatternComparison, PatternCounts, SectionPatterns } from './patterns';
import type { PeerRosterEntry, PlainNameHit } from './peer-refs';

export interface BehaviorCategory {
  id: string;
  name: string;
  kind: BehaviorKind;
  sort: number;
}

/** One child's part in an entry. */
export interface InvolvedStudent {
  studentId: string;
  /** The newest version, or empty if there is no note. */
  involvementNote: string;
  parentContacted: boolean;
  followUpDate: string | null;
}

/** The fields of an entry that can be corrected, apart from its texts. */
export interface BehaviorFields {
  occurred_at: string;
  category_id: string | null;
  severity: BehaviorSeverity | null;
  location: string | null;
  section_id: string | null;
}

export interface BehaviorEntry extends BehaviorFields {
  id: string;
  year_id: string;
  kind: BehaviorKind;
  /** Empty if the entry has no category. */
  categoryName: string;
  recorded_at: string;
  /** Whether another child's name is typed in one of the texts. If so, none of them is printed. */
  unresolved: boolean;
  voided_at: string | null;
  void_reason: string | null;
  /** `narrative` and `actionTaken` are the newest versions, or empty if there is no text. */
  narrative: string;
  actionTaken: string;
  /** Whether anything was corrected or added after the entry was written. */
  edited: boolean;
  /** In the order they were added. */
  students: InvolvedStudent[];
}

export type TextField = 'narrative' | 'action';

/** The names of other children that are typed in one text. */
export interface PlainNameReport {
  field: TextField | 'involvement';
  /** The child whom the note is about. Absent for the texts of the entry itself. */
  ownerStudentId?: string;
  hits: Pick<PlainNameHit, 'matched' | 'candidates'>[];
}

export interface TextVersion {
  body: string;
  version: number;
  created_at: string;
}

export interface FieldRevision {
  before: BehaviorFields;
  after: BehaviorFields;
  changed_at: string;
  note: string | null;
}

/** If another child's name is typed in a text, nothing is saved until the teacher converts the name or accepts it. */
export type SavedOrNamed =
  | { entry: BehaviorEntry; needsConversion?: undefined }
  | { needsConversion: true; reports: PlainNameReport[] };

/** The reply of each channel. */
export interface BehaviorReplies {
  'behavior:categories': { categories: BehaviorCategory[] };
  'behavior:create-category': { category: BehaviorCategory };
  'behavior:peer-roster': { roster: PeerRosterEntry[] };
  'behavior:scan': { reports: PlainNameReport[] };
  'behavior:create': SavedOrNamed;
  'behavior:get': { entry: BehaviorEntry | null };
  'behavior:timeline': { entries: BehaviorEntry[] };
  'behavior:patterns': {
    overall: PatternCounts;
    bySection: SectionPatterns[];
    comparison: PatternComparison;
  };
  'behavior:edit-text': SavedOrNamed;
  'behavior:edit-involvement': SavedOrNamed;
  'behavior:edit-fields': { entry: BehaviorEntry };
  'behavior:text-history': { versions: TextVersion[] };
  'behavior:involvement-history': { versions: TextVersion[] };
  'behavior:revisions': { revisions: FieldRevision[] };
  'behavior:set-flags': { entry: BehaviorEntry | undefined };
  'behavior:void': { entry: BehaviorEntry | undefined };
}
