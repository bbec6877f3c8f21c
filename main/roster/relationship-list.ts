/** What a merge does if a row of the merged record collides with a row of the survivor. */
type CollisionOutcome = 'survivor-wins-log-duplicate' | 'manual-review' | 'keep-both';

export interface CollisionPolicy {
  indexName: string;
  /** The columns of the index, in its order. */
  columns: string[];
  /** The condition of a partial index. Only needed if rows outside the index would otherwise seem to collide. */
  where?: string;
  /**
   * An SQL condition: the row `kept` says all that the row `merged` says. Then there is nothing to decide, and `merged` is
   * deleted.
   */
  agrees?: string;
  /** An SQL condition: the merged record's row `merged` says more than the survivor's row `kept`. Then `kept` is deleted. */
  yields?: string;
  policy: CollisionOutcome;
  rationale: string;
}

/** A rule that date ranges may not overlap. Triggers enforce it, so it cannot be read from the indexes. */
export interface OverlapKey {
  constraintName: string;
  rangeStart: string;
  rangeEnd: string;
  openEndedAs: string;
  policy: CollisionOutcome;
  rationale: string;
}

export type TriggerDisposition = { name: string; rationale: string } & (
  | { disposition: 'not-merge-relevant' }
  | { disposition: 'constrains-merge'; handledBy: string }
);

/** One column that refers to a student, and what a merge of two student records does with its rows. */
export interface StudentRelationship {
  table: string;
  column: string;
  /**
   * If true, a merge moves the rows to the survivor. If false, they stay under the merged id, where queries find them
   * through `student_alias`.
   */
  reparent: boolean;
  reason?: string;
  uniqueKeys: CollisionPolicy[];
  overlapKeys?: OverlapKey[];
  triggers?: TriggerDisposition[];
  /**
   * A column that numbers the rows of each scope, such as a version. The merged record's rows get the numbers after the
   * survivor's.
   */
  renumberOnReparent?: { column: string; scopeColumns: string[] };
  /** The other student column of a table about pairs of children. A row that would name one child twice is deleted. */
  dropOnSelfReference?: { otherColumn: string; rationale: string };
}

const SLOTS = "SELECT weekday, week, method, coalesce(detail, '') FROM dismissal_slot WHERE pattern_id =";
const SAME_WAY_HOME = `merged.kind = kept.kind AND merged.anchor_date IS kept.anchor_date
  AND NOT EXISTS (${SLOTS} merged.id EXCEPT ${SLOTS} kept.id)`;
const SAME_PREP = ['strengths', 'concerns', 'goals', 'discussion_points']
  .map((field) => `coalesce(merged.${field}, '') IN ('', coalesce(kept.${field}, ''))`)
  .join(' AND ');

const scoreOf = (record: 'merged' | 'kept') =>
  `FROM score WHERE assignment_id = ${record}.assignment_id AND student_id = ${record}.student_id`;
/**
 * The merged record has points for the assignment, and the survivor has no score or only "missing": the child has handed in
 * the work under the other record.
 */
const WAS_HANDED_IN = `EXISTS (SELECT 1 ${scoreOf('merged')} AND earned IS NOT NULL)
  AND NOT EXISTS (SELECT 1 ${scoreOf('kept')} AND status IS NOT 'missing')`;

const SELF_PAIR = 'A pair that would link the child with itself says nothing.';
const DUPLICATE_RULE = 'The same rule about the same two children needs one row.';

/**
 * Every column that refers to a student. A migration that adds such a column has to add it here, too: otherwise every merge
 * is refused.
 */
export const STUDENT_RELATIONSHIPS: StudentRelationship[] = [
  { table: 'enrollment', column: 'student_id', reparent: true, uniqueKeys: [] },
  {
    table: 'homeroom_designation',
    column: 'student_id',
    reparent: true,
    reason: 'Afterwards each date has a single homeroom.',
    uniqueKeys: [],
    overlapKeys: [
      {
        constraintName: 'homeroom-no-overlap',
        rangeStart: 'start_date',
        rangeEnd: 'end_date',
        openEndedAs: '9999-12-31',
        policy: 'survivor-wins-log-duplicate',
        rationale: 'Duplicates usually carry the same homeroom over the same dates.',
      },
    ],
    triggers: [
      {
        name: 'trg_homeroom_no_overlap_insert',
        disposition: 'constrains-merge',
        handledBy: 'homeroom-no-overlap',
        rationale: 'The insert half of the rule; a merge only updates.',
      },
      {
        name: 'trg_homeroom_no_overlap_update',
        disposition: 'constrains-merge',
        handledBy: 'homeroom-no-overlap',
        rationale: 'It would reject moving designations that overlap; those are dropped first.',
      },
    ],
  },
  { table: 'health_flag', column: 'student_id', reparent: true, uniqueKeys: [] },
  { table: 'student_note', column: 'student_id', reparent: true, uniqueKeys: [] },
  {
    table: 'issuance_record',
    column: 'student_id',
    reparent: false,
    reason: 'Issued documents never change.',
    uniqueKeys: [],
    triggers: [
      {
        name: 'trg_issuance_immutable',
        disposition: 'not-merge-relevant',
        rationale: 'A merge never updates this table.',
      },
      {
        name: 'trg_issuance_no_delete',
        disposition: 'not-merge-relevant',
        rationale: 'A merge deletes nothing here.',
      },
    ],
  },
  {
    table: 'year_snapshot',
    column: 'student_id',
    reparent: false,
    reason: 'Snapshots of closed years are frozen.',
    uniqueKeys: [
      {
        indexName: 'idx_year_snapshot_unique',
        columns: ['year_id', 'student_id'],
        policy: 'keep-both',
        rationale: 'Each snapshot stays under its own id.',
      },
    ],
  },
  {
    table: 'score',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_score_unique',
        columns: ['assignment_id', 'student_id'],
        yields: WAS_HANDED_IN,
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One score per assignment; two are never blended.',
      },
    ],
  },
  {
    table: 'attendance_day',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_attendance_day_unique',
        columns: ['student_id', 'day_date'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'A child has one attendance mark per day.',
      },
    ],
  },
  {
    table: 'behavior_entry_student',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_behavior_entry_student',
        columns: ['entry_id', 'student_id'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One child listed twice on an incident needs one row.',
      },
    ],
  },
  {
    table: 'behavior_involvement_text',
    column: 'student_id',
    reparent: true,
    reason: 'Written notes are evidence and are never lost.',
    uniqueKeys: [
      {
        indexName: 'idx_involvement_text_version',
        columns: ['entry_id', 'student_id', 'version'],
        policy: 'keep-both',
        rationale: 'The versions are numbered on, so none can collide.',
      },
    ],
    renumberOnReparent: { column: 'version', scopeColumns: ['entry_id'] },
    triggers: [
      {
        name: 'trg_involvement_text_no_update',
        disposition: 'constrains-merge',
        handledBy: 'append-only-freeze',
        rationale: 'Only the child and the version may change.',
      },
      {
        name: 'trg_involvement_text_no_delete',
        disposition: 'not-merge-relevant',
        rationale: 'A merge deletes no note.',
      },
    ],
  },
  {
    table: 'behavior_mention',
    column: 'student_id',
    reparent: true,
    reason: 'Mentions of the child follow the survivor.',
    uniqueKeys: [],
  },
  {
    table: 'behavior_mention',
    column: 'owner_student_id',
    reparent: true,
    reason: "The note's owner moves with the note.",
    uniqueKeys: [],
  },
  {
    table: 'section_constraint',
    column: 'student_a',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_section_constraint_pair',
        columns: ['section_id', 'student_a', 'student_b', 'kind'],
        policy: 'survivor-wins-log-duplicate',
        rationale: DUPLICATE_RULE,
      },
    ],
    dropOnSelfReference: { otherColumn: 'student_b', rationale: SELF_PAIR },
  },
  {
    table: 'section_constraint',
    column: 'student_b',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_section_constraint_pair',
        columns: ['section_id', 'student_a', 'student_b', 'kind'],
        policy: 'survivor-wins-log-duplicate',
        rationale: DUPLICATE_RULE,
      },
    ],
    dropOnSelfReference: { otherColumn: 'student_a', rationale: SELF_PAIR },
  },
  {
    table: 'student_level_tag',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_level_tag_unique',
        columns: ['student_id', 'section_id', 'subject_id'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One level per subject.',
      },
    ],
  },
  {
    table: 'group_member',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_group_member_unique',
        columns: ['group_id', 'student_id'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'A group lists the child once.',
      },
    ],
  },
  {
    table: 'picker_session_participant',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_picker_participant_unique',
        columns: ['session_id', 'student_id'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'A session holds each child once.',
      },
    ],
  },
  {
    table: 'picker_pick',
    column: 'student_id',
    reparent: true,
    reason: 'Insights count picks and skips, so all of them move.',
    uniqueKeys: [],
  },
  {
    table: 'cold_call_free',
    column: 'student_id',
    reparent: true,
    reason: 'Overlapping windows are harmless.',
    uniqueKeys: [],
  },
  {
    table: 'job_assignment',
    column: 'student_id',
    reparent: true,
    reason: 'A job has one holder a week whoever that is, so no two rows collide.',
    uniqueKeys: [],
  },
  {
    table: 'seat_need',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_seat_need_unique',
        columns: ['student_id', 'section_id', 'kind'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One row per need.',
      },
    ],
  },
  {
    table: 'seat_assignment',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_seat_assignment_student',
        columns: ['chart_id', 'student_id'],
        policy: 'survivor-wins-log-duplicate',
        rationale: "Within one chart the survivor's seat stands and the other becomes free.",
      },
    ],
  },
  {
    table: 'seating_override',
    column: 'student_a',
    reparent: true,
    reason: 'What the teacher chose to keep stays kept.',
    uniqueKeys: [
      {
        indexName: 'idx_seating_override_pair',
        columns: ['chart_id', 'kind', 'student_a', 'student_b'],
        policy: 'survivor-wins-log-duplicate',
        rationale: DUPLICATE_RULE,
      },
      {
        indexName: 'idx_seating_override_unary',
        columns: ['chart_id', 'kind', 'student_a'],
        where: 'student_b IS NULL',
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One row per need. Rows about two children do not collide here: their partners differ.',
      },
    ],
    dropOnSelfReference: { otherColumn: 'student_b', rationale: SELF_PAIR },
  },
  {
    table: 'seating_override',
    column: 'student_b',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_seating_override_pair',
        columns: ['chart_id', 'kind', 'student_a', 'student_b'],
        policy: 'survivor-wins-log-duplicate',
        rationale: DUPLICATE_RULE,
      },
    ],
    dropOnSelfReference: { otherColumn: 'student_a', rationale: SELF_PAIR },
  },
  {
    table: 'adult',
    column: 'student_id',
    reparent: true,
    reason: 'A merge never decides that two adults are one; the teacher removes the spare.',
    uniqueKeys: [],
  },
  {
    table: 'pickup_authorization',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [],
    overlapKeys: [
      {
        constraintName: 'pickup-adult-non-overlap',
        rangeStart: 'effective_from',
        rangeEnd: 'effective_until',
        openEndedAs: '9999-12-31',
        policy: 'keep-both',
        rationale: 'Ranges are kept apart per adult, and an adult belongs to one of the two records.',
      },
    ],
    triggers: [
      {
        name: 'trg_pickup_no_overlap_insert',
        disposition: 'constrains-merge',
        handledBy: 'pickup-adult-non-overlap',
        rationale: 'A merge changes no adult, so it cannot trip the rule.',
      },
      {
        name: 'trg_pickup_no_overlap_update',
        disposition: 'constrains-merge',
        handledBy: 'pickup-adult-non-overlap',
        rationale: 'A merge changes no adult, so it cannot trip the rule.',
      },
    ],
  },
  { table: 'pickup_revision', column: 'student_id', reparent: true, uniqueKeys: [] },
  { table: 'family_note', column: 'student_id', reparent: true, uniqueKeys: [] },
  { table: 'medical_contact', column: 'student_id', reparent: true, uniqueKeys: [] },
  {
    table: 'dismissal_pattern',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_dismissal_pattern_student',
        columns: ['student_id', 'year_id'],
        agrees: SAME_WAY_HOME,
        policy: 'manual-review',
        rationale: 'A child has one way home a year, and only the teacher knows which.',
      },
    ],
  },
  {
    table: 'dismissal_override',
    column: 'student_id',
    reparent: true,
    reason: 'The newest entry for a date still decides it.',
    uniqueKeys: [],
  },
  {
    table: 'contact_entry',
    column: 'student_id',
    reparent: true,
    reason: 'Staleness is measured from the whole contact history.',
    uniqueKeys: [
      {
        indexName: 'idx_contact_entry_unique',
        columns: ['call_id', 'student_id'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One call is about the child once.',
      },
    ],
  },
  { table: 'support_designation', column: 'student_id', reparent: true, uniqueKeys: [] },
  { table: 'accommodation', column: 'student_id', reparent: true, uniqueKeys: [] },
  { table: 'service_minutes', column: 'student_id', reparent: true, uniqueKeys: [] },
  { table: 'intervention', column: 'student_id', reparent: true, uniqueKeys: [] },
  {
    table: 'report_comment',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_report_comment_unique',
        columns: ['student_id', 'grading_period_id', 'kind'],
        agrees: "merged.body IN ('', kept.body)",
        policy: 'manual-review',
        rationale: 'Two comments for one period: the teacher decides which the family reads.',
      },
    ],
  },
  {
    table: 'service',
    column: 'student_id',
    reparent: true,
    reason: 'A clash of times shows among the conflicts.',
    uniqueKeys: [],
  },
  {
    table: 'service_group_member',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_service_group_member_unique',
        columns: ['group_id', 'student_id', 'from_date'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One membership per group and start date.',
      },
    ],
  },
  {
    table: 'attachment_link',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_attachment_link_student',
        columns: ['attachment_id', 'student_id'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'A file is filed under the child once; the stored file is not touched.',
      },
    ],
    triggers: [
      {
        name: 'trg_generated_single_student',
        disposition: 'not-merge-relevant',
        rationale: 'It watches inserts only.',
      },
    ],
  },
  { table: 'todo', column: 'student_id', reparent: true, uniqueKeys: [] },
  {
    table: 'money_entry',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [],
    triggers: [
      {
        name: 'trg_money_entry_no_update',
        disposition: 'constrains-merge',
        handledBy: 'append-only-freeze',
        rationale: 'Only the child and the void columns may change, so no amount or date is rewritten.',
      },
      {
        name: 'trg_money_entry_no_delete',
        disposition: 'not-merge-relevant',
        rationale: 'A merge deletes no entry.',
      },
    ],
  },
  {
    table: 'form_status',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_form_status_unique',
        columns: ['form_id', 'student_id'],
        yields: `kept.status = 'outstanding' AND merged.status <> 'outstanding'`,
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One status per form, and the slip that came back counts.',
      },
    ],
  },
  {
    table: 'conference_appointment',
    column: 'student_id',
    reparent: true,
    reason: 'Households that meet apart have an appointment each.',
    uniqueKeys: [],
  },
  {
    table: 'conference_prep',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_conference_prep_unique',
        columns: ['round_id', 'student_id'],
        agrees: SAME_PREP,
        policy: 'manual-review',
        rationale: 'Two prep sheets for one round: the teacher decides.',
      },
    ],
  },
  {
    table: 'insight_occurrence',
    column: 'student_id',
    reparent: true,
    reason: "Its key keeps the old id; new cards are keyed by the survivor's.",
    uniqueKeys: [],
  },
  {
    table: 'insight_dismissal',
    column: 'student_id',
    reparent: true,
    reason: 'It applies to the key it was made for and not to new cards about the joined record.',
    uniqueKeys: [],
  },
  {
    table: 'merge_log',
    column: 'survivor_id',
    reparent: false,
    reason: 'The log says what happened, and a survivor is never merged away later.',
    uniqueKeys: [],
  },
  {
    table: 'student_alias',
    column: 'canonical_id',
    reparent: false,
    reason: 'Moving it would form a chain; a record that has aliases is never merged away.',
    uniqueKeys: [],
    triggers: [
      {
        name: 'trg_alias_no_chain_insert',
        disposition: 'not-merge-relevant',
        rationale: 'Only an illegal merge meets it, and that is refused beforehand.',
      },
      {
        name: 'trg_alias_no_merge_canonical_insert',
        disposition: 'not-merge-relevant',
        rationale: 'Only an illegal merge meets it, and that is refused beforehand.',
      },
      {
        name: 'trg_alias_no_chain_update',
        disposition: 'not-merge-relevant',
        rationale: 'A merge never updates an alias.',
      },
      {
        name: 'trg_alias_no_merge_canonical_update',
        disposition: 'not-merge-relevant',
        rationale: 'A merge never updates an alias.',
      },
    ],
  },
  {
    table: 'student_alias',
    column: 'alias_id',
    reparent: false,
    reason: 'Moving it would make the survivor an alias of itself.',
    uniqueKeys: [
      {
        indexName: 'sqlite_autoindex_student_alias_1',
        columns: ['alias_id'],
        policy: 'keep-both',
        rationale: 'A student is merged away at most once.',
      },
    ],
  },
  {
    table: 'import_batch_student',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'sqlite_autoindex_import_batch_student_1',
        columns: ['batch_id', 'student_id'],
        policy: 'survivor-wins-log-duplicate',
        rationale: 'One membership per import.',
      },
    ],
  },
  {
    table: 'exam_student_link',
    column: 'student_id',
    reparent: true,
    reason: 'Later results files reach the survivor.',
    uniqueKeys: [],
  },
  {
    table: 'exam_score_import',
    column: 'student_id',
    reparent: true,
    uniqueKeys: [
      {
        indexName: 'idx_exam_score_import',
        columns: ['assignment_id', 'student_id'],
        yields: WAS_HANDED_IN,
        policy: 'survivor-wins-log-duplicate',
        rationale: 'It describes the score that stands.',
      },
    ],
  },
];
