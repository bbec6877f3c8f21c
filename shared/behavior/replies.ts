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
  /** As it reads now; empty when never written. */
  involvementNote: string;
  parentContacted: boolean;
  followUpDate: string | null;
}

/** What can be corrected of an entry beside its texts. */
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
  /** Empty without a category. */
  categoryName: string;
  recorded_at: string;
  /** A text holds a child's name in plain words, so none of them is printed. */
  unresolved: boolean;
  voided_at: string | null;
  void_reason: string | null;
  /** The texts as they read now; empty when never written. */
  narrative: string;
  actionTaken: string;
  /** Something in it was corrected or added since it was written up. */
  edited: boolean;
  /** In the order they were added. */
  students: InvolvedStudent[];
}

export type TextField = 'narrative' | 'action';

/** The names that stand in one text in plain words. */
export interface PlainNameReport {
  field: TextField | 'involvement';
  /** Whose note it is. */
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

/** Nothing is written while a text names a child in plain words and nobody has said to keep it so. */
export type SavedOrNamed =
  | { entry: BehaviorEntry; needsConversion?: undefined }
  | { needsConversion: true; reports: PlainNameReport[] };

/** What each channel of this feature answers. */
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
