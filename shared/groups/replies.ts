import type { ConstraintKind, GroupMode, Level, PickOutcome } from './kinds';

export interface GroupsRosterEntry {
  id: string;
  goesBy: string;
  fullName: string;
  /**
   * False only if the child is marked absent. Groups are made before attendance is taken, so a child without a mark counts
   * as present.
   */
  present: boolean;
  coldCallFree: boolean;
}

/**
 * A rule in the form that the group maker and the seating use. It makes no difference which child is `a` and which is `b`.
 */
export interface PairConstraint {
  a: string;
  b: string;
  kind: ConstraintKind;
}

export interface ConstraintRow {
  id: string;
  sectionId: string;
  studentA: string;
  studentB: string;
  /** The rule stays when a child leaves the class. The roster then lacks that child's name, so both names are sent here. */
  nameA: string;
  nameB: string;
  kind: ConstraintKind;
  /** The teacher's private reason. It is never printed. */
  note: string | null;
}

export interface LevelTag {
  studentId: string;
  subjectId: string;
  level: Level;
}

export interface TaggedSubject {
  id: string;
  name: string;
}

export interface GroupSetSummary {
  id: string;
  sectionId: string;
  /** Null until the teacher saves the grouping for reuse. */
  name: string | null;
  subjectId: string | null;
  mode: GroupMode | 'manual';
  generatedOn: string;
  groupCount: number;
  memberCount: number;
}

export interface GroupOfSet {
  id: string;
  label: string;
  sort: number;
  members: { id: string; goesBy: string }[];
}

export interface GroupSet extends GroupSetSummary {
  groups: GroupOfSet[];
}

export interface ColdCallFreeWindow {
  id: string;
  studentId: string;
  studentName: string;
  /** The class in which the teacher does not call on this child. Null for all classes. */
  sectionId: string | null;
  /** The first day. */
  from: string;
  /** The last day, which is included. Null if the window has no end. */
  until: string | null;
  note: string | null;
}

export interface PickRecord {
  id: string;
  studentId: string;
  outcome: PickOutcome;
  sort: number;
}

export interface PickerSessionRecord {
  id: string;
  sectionId: string;
  date: string;
  /** The ids of the children who could be called on when the session started. This list never changes. */
  participants: string[];
  picks: PickRecord[];
}

export interface PickDraw {
  studentId: string | null;
  /** One weight for each child in `eligible`, in the same order. */
  weights: number[];
  eligible: string[];
}

export interface PickerSessionSummary {
  id: string;
  date: string;
  participantCount: number;
  pickCount: number;
}

export interface ClassJob {
  id: string;
  sectionId: string;
  name: string;
  sort: number;
  active: boolean;
}

export interface JobAssignment {
  id: string;
  jobId: string;
  jobName: string;
  studentId: string;
  week: number;
  mode: 'rotate' | 'manual';
}

interface Done {
  ok: true;
}

export interface GroupsReplies {
  'groups:roster': { students: GroupsRosterEntry[] };
  'groups:constraints': { constraints: ConstraintRow[] };
  'groups:add-constraint': { constraint: ConstraintRow };
  'groups:remove-constraint': Done;
  'groups:level-tags': { tags: LevelTag[] };
  'groups:set-level-tag': Done;
  'groups:tagged-subjects': { subjects: TaggedSubject[] };
  /** `unsatisfied` has the pairs who should be kept apart, but share a group. */
  'groups:generate': { set: GroupSet; unsatisfied: PairConstraint[] };
  'groups:sets': { sets: GroupSetSummary[] };
  'groups:set': { set: GroupSet | null };
  'groups:adjust': { set: GroupSet };
  'groups:name': Done;

  'picker:start': { session: PickerSessionRecord };
  'picker:draw': { draw: PickDraw };
  'picker:record': { pick: PickRecord };
  'picker:session': { session: PickerSessionRecord | null };
  'picker:sessions': { sessions: PickerSessionSummary[] };

  'cold-call:list': { windows: ColdCallFreeWindow[] };
  'cold-call:add': { window: ColdCallFreeWindow };
  'cold-call:update': { window: ColdCallFreeWindow };
  'cold-call:remove': Done;

  'jobs:list': { jobs: ClassJob[] };
  'jobs:seed': { added: number };
  'jobs:create': { job: ClassJob };
  'jobs:update': Done;
  'jobs:assign-week': { week: number; assignments: JobAssignment[] };
  'jobs:set-assignment': { assignments: JobAssignment[] };
  'jobs:week': { assignments: JobAssignment[] };
  'jobs:history': { history: JobAssignment[] };
}
