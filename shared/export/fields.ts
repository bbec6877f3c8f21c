/*
 * Holds the rules on stored fields as plain data, with two small queries over them. The refusals
 * in `NEVER_EXPORTED` are built first, because `FIELD_CATALOG` spreads them into itself when the
 * module loads, all but one with no field group. `allowedFieldsFor` picks catalog entries by a
 * document's groups or by its id, so an entry with neither is never picked. In the other
 * direction, `everyPromise` lists the screen texts that belong to the refusals, and
 * `PROMISE_PATTERN` recognises such wording in other text.
 */
import type { TemplateId } from '../print/templates';
import type { FieldGroup } from './matrix';

/*
 * The export matrix grants whole field groups. These tables list which stored fields a group may contain, and which no
 * document may ever contain. Only tests read the tables, but all code has to follow them: a document may not print other
 * fields, and a screen may promise "never printed" only for a field in `NEVER_EXPORTED`.
 */

interface CatalogField {
  /**
   * Tells apart entries that share a column. `guardian1-name`, `guardian2-name` and
   * `pickup-adult-name` all have the field `adult.name` but list different groups, so `field`
   * cannot serve as a key. A new entry needs an id of its own, also among the refusals, because
   * those end up in the same catalog.
   */
  id: string;
  /** Table and column, or a description of data that has no column of its own. */
  field: string;
  /** The field groups that may contain this field. */
  groups: readonly FieldGroup[];
  /** Documents that print the field although it is in none of their field groups. */
  documents?: readonly TemplateId[];
}

/**
 * A field that documents leave out, together with the screen texts that say so. The list of
 * promises may be empty: `adult-note` is withheld although no screen text is recorded for it. The
 * type has no `groups`, since `FIELD_CATALOG` derives them from `scope`: `every-document` gives an
 * empty list, and `sub-documents` gives `SUP-D` alone.
 */
interface NeverExported {
  /**
   * Becomes the id of the catalog entry and the `fieldId` in the result of `everyPromise`. The id
   * `passphrase` has a further role: the catalog leaves that entry out by comparing this exact
   * string, so renaming it in one place only would bring it into the catalog.
   */
  id: string;
  /**
   * Often a column with a condition, not a whole column. `student_note.body` is refused for a
   * private note, yet the catalog grants the same column under `OBS` for an observation. The
   * condition is only words for a reader; no code here parses it, so whoever builds a document has
   * to apply it to the rows.
   */
  field: string;
  /** Where the program promises this to the teacher: a part of the text on the screen, and its file in `renderer/`. */
  promises: readonly { text: string; where: string }[];
  /** With `sub-documents`, only the pages for a substitute leave the field out. One field has this. */
  scope: 'every-document' | 'sub-documents';
}

/**
 * Builds a refusal that holds for all documents. Each promise is passed as a pair and turned into
 * an object, so `['Why (private)', 'seating/seat-needs']` becomes `{ text: 'Why (private)', where:
 * 'seating/seat-needs' }`; without pairs, `promises` is an empty array. The one entry with a
 * narrower scope spreads this result and sets `scope` after the spread. In the reverse order, the
 * spread would put `every-document` back.
 */
const never = (id: string, field: string, ...promises: [text: string, where: string][]): NeverExported => ({
  id,
  field,
  promises: promises.map(([text, where]) => ({ text, where })),
  scope: 'every-document',
});

/**
 * A promise text is a fragment of what the screen shows, and the same fragment may occur on
 * several screens: `private-note` has identical words for the profile notes and the insight card,
 * told apart by `where`. Each text listed here matches `PROMISE_PATTERN`, which is case-sensitive.
 * A promise in new words therefore needs an addition to the pattern as well, or a search with it
 * will not find that text.
 */
export const NEVER_EXPORTED: readonly NeverExported[] = [
  never('pickup-reason', 'pickup_authorization.note', ['Shown to you here; never printed.', 'family/pickup']),
  never('custody-note', 'family_note.body of a custody note', [
    'What you write stays in this app and is never printed.',
    'family/notes',
  ]),
  never('common-call-note', 'contact_call.common_note', [
    'on this call — stays in the app',
    'family/contact-entry',
  ]),
  never('contact-entry-outcome', 'all of contact_entry but the child’s own summary', [
    'This is the only part of the entry that ever leaves the app.',
    'family/contact-entry',
  ]),
  never(
    'private-note',
    'student_note.body of a private note',
    ['Private — never printed, never exported', 'roster/profile/notes'],
    ['Private — never printed, never exported', 'insights/insight-card'],
    ['Private — never printed or exported', 'behavior/quick-capture'],
  ),
  never('unresolved-mention-note', 'student_note.body with an unresolved mention', [
    'unresolved @mention — not printed',
    'roster/profile/notes',
  ]),
  never('form-note', 'form.note', ['Note (yours, never printed)', 'forms/new-form']),
  never('constraint-note', 'section_constraint.note', ['Why (private)', 'groups/pairs']),
  never(
    'cold-call-free-note',
    'cold_call_free.note',
    ['Reason (private)', 'groups/cold-call-free'],
    ['Only you ever see this.', 'groups/cold-call-free'],
  ),
  never('seat-need-note', 'seat_need.note', ['Why (private)', 'seating/seat-needs']),
  never(
    'unconverted-behavior-text',
    'behavior texts that were saved with the names of other children in them',
    [
      'printed copy will leave out all of its text until the names are converted',
      'behavior/peer-name-prompt',
    ],
    ['it just does not leave the app.', 'behavior/peer-name-prompt'],
  ),
  never('attached-file', 'the name and the bytes of an attachment', [
    'A document attached here stays in this app’s file cabinet.',
    'family/custody-documents',
  ]),
  never('passphrase', 'the recovery passphrase, which is not stored', [
    'Orvane does not print your passphrase.',
    'print/templates/recovery-card',
  ]),
  {
    ...never('unmarked-accommodation', 'accommodation.detail not marked for substitutes', [
      'A substitute sees only the ones',
      'support/accommodations',
    ]),
    scope: 'sub-documents',
  },
  never('voided-accommodation', 'accommodation.detail of a removed one', [
    'stops printing on the support',
    'support/accommodations',
  ]),
  never('adult-note', 'adult.note'),
  never('medical-contact-note', 'medical_contact.note'),
  never('dismissal-override-note', 'dismissal_override.note'),
  never('pickup-revision-reason', 'pickup_revision.reason'),
  never('money-collection-note', 'money_collection.note'),
  never('pd-entry-note', 'pd_entry.note'),
  never('lost-time-note', 'interruption.note'),
  never('attendance-day-note', 'attendance_day.absence_note and tardy_note'),
  never('designation-note', 'support_designation.note'),
  never('attachment-note', 'attachment.note'),
  never('student-notes-to-self', 'student.notes_to_self'),
];

/**
 * Builds an entry that is granted through field groups, where one matching group is enough. With
 * `FAM-C`, `SUP-CON` and `RCP`, `guardian1-name` may appear on `conference-slip`, whose row has
 * only `RCP` of these; `guardian1-phone` lacks `RCP` and stays off it. Called without groups, as
 * for most refusals, the entry gets an empty list, on which `some` is false for any document.
 */
const inGroups = (id: string, field: string, ...groups: FieldGroup[]): CatalogField => ({
  id,
  field,
  groups,
});

/** For a text that is part of a document but not about a child. */
const ownText = (id: string, field: string, ...documents: TemplateId[]): CatalogField => ({
  id,
  field,
  groups: [],
  documents,
});

/**
 * The order matters to callers, because `allowedFieldsFor` filters without sorting. For the groups
 * of `sub-packet-safety` it returns seven entries: the goes-by name, three for dismissal, two for
 * critical health flags and `accommodation-marked`. The spread at the end adds the refusals, so
 * they are known fields that no group opens. The exception is `unmarked-accommodation`, which gets
 * `SUP-D`: `support-card` may print it, while the safety page, with `SUP-S`, may not. The
 * passphrase is left out because it is not stored.
 */
export const FIELD_CATALOG: readonly CatalogField[] = [
  // If a child has no preferred name, `ID-GN` contains the first name.
  inGroups('student-goes-by', 'student.preferred_name', 'ID-GN'),
  inGroups('student-first-name', 'student.first_name', 'ID-LN'),
  inGroups('student-last-name', 'student.last_name', 'ID-LN'),
  inGroups('student-pronunciation', 'student.pronunciation', 'ID-Y'),
  inGroups('student-school-id', 'student.school_id', 'ID-S'),
  inGroups('student-date-of-birth', 'student.date_of_birth', 'ID-BF'),
  inGroups('guardian1-name', 'adult.name', 'FAM-C', 'SUP-CON', 'RCP'),
  inGroups('guardian1-phone', 'adult_phone.number', 'FAM-C', 'SUP-CON'),
  inGroups('guardian1-email', 'adult.email', 'FAM-C'),
  inGroups('guardian1-language', 'adult.preferred_language', 'FAM-C'),
  inGroups('guardian1-relationship', 'adult.relationship', 'FAM-C'),
  inGroups('guardian2-name', 'adult.name', 'FAM-C'),
  inGroups('guardian2-phone', 'adult_phone.number', 'FAM-C'),
  inGroups('guardian2-email', 'adult.email', 'FAM-C'),
  inGroups('pickup-adult-name', 'adult.name', 'FAM-PD'),
  inGroups('pickup-adult-relationship', 'adult.relationship', 'FAM-PD'),
  inGroups('pickup-adult-phone', 'adult_phone.number', 'FAM-PD'),
  inGroups('barred-adult-name', 'adult.name of one marked do not release', 'FAM-PD', 'FAM-PB'),
  inGroups('medical-name', 'medical_contact.name', 'FAM-M'),
  inGroups('medical-phone', 'medical_contact.phone', 'FAM-M'),
  inGroups('medical-policy', 'medical_contact.policy_number', 'FAM-M'),
  inGroups('dismissal-detail', 'dismissal_slot.detail', 'DIS'),
  inGroups('dismissal-override-detail', 'dismissal_override.detail', 'DIS'),
  inGroups('dismissal-override-authorised-by', 'dismissal_override.authorized_by', 'DIS'),
  inGroups('contact-summary', 'contact_entry.summary', 'CON'),
  inGroups('observation-note', 'student_note.body of an observation', 'OBS'),
  inGroups('health-critical-description', 'health_flag.description of a critical flag', 'HLT-C', 'HLT-F'),
  inGroups('health-critical-action', 'health_flag.action of a critical flag', 'HLT-C', 'HLT-F'),
  inGroups('health-minor-description', 'health_flag.description', 'HLT-F'),
  inGroups('health-minor-action', 'health_flag.action', 'HLT-F'),
  inGroups('designation-label', 'support_designation.label', 'SUP-L'),
  inGroups('designation-case-manager', 'support_designation.case_manager', 'SUP-CON'),
  inGroups('designation-provider', 'support_designation.provider', 'SUP-CON'),
  inGroups('accommodation-marked', 'accommodation.detail marked for substitutes', 'SUP-D', 'SUP-S'),
  inGroups('behavior-narrative', 'what happened, with other children as initials', 'INC', 'BEH-D'),
  inGroups('behavior-action', 'what was done about it', 'INC', 'BEH-D'),
  inGroups('behavior-involvement', 'the note on the child’s own part in it', 'INC', 'BEH-D'),
  inGroups('behavior-location', 'behavior_entry.location', 'INC', 'BEH-D'),
  inGroups('behavior-category', 'behavior_category.name', 'INC', 'BEH-D', 'BEH-C'),
  inGroups('assignment-name', 'assignment.name', 'GRD', 'MISS'),
  inGroups('subject-name', 'subject.name', 'GRD', 'MISS'),
  inGroups('report-comment', 'report_comment.body', 'CMT'),
  inGroups('progress-comment', 'report_comment.body', 'CMT'),
  inGroups('form-title', 'form.title', 'FRM'),
  inGroups('check-number', 'money_entry.check_number', 'MNY'),
  inGroups('prep-strengths', 'conference_prep.strengths', 'TF'),
  inGroups('prep-concerns', 'conference_prep.concerns', 'TF'),
  inGroups('prep-goals', 'conference_prep.goals', 'TF'),
  inGroups('prep-discussion', 'conference_prep.discussion_points', 'TF'),
  inGroups('appointment-location', 'conference_appointment.location', 'SLOT'),
  inGroups('interpreter-language', 'conference_appointment.interpreter_language', 'SLOT'),
  inGroups('service-provider', 'service.provider', 'SVC'),
  inGroups('service-location', 'service.location', 'SVC', 'SVC-T'),
  inGroups('service-label', 'service.label', 'SVC'),
  inGroups('certificate-title', 'the title typed at print time', 'CRT'),
  inGroups('certificate-reason', 'the reason typed at print time', 'CRT'),
  ownText('procedure-title', 'sub_procedure.title', 'sub-packet-procedures'),
  ownText('procedure-body', 'sub_procedure.body', 'sub-packet-procedures'),
  ownText('plan-body', 'sub_plan.body', 'sub-packet-plan'),
  ownText('cover-notes', 'the setting that says where things are', 'sub-packet-cover'),
  ownText('group-set-name', 'group_set.name', 'group-print'),
  ownText('job-name', 'class_job.name', 'job-board', 'rotation-print', 'sub-packet-jobs'),
  ownText('layout-name', 'seating_layout.name', 'seating-wall', 'seating-sub'),
  ownText('chart-name', 'seating_chart.name', 'seating-wall', 'seating-sub'),
  ownText('collection-name', 'money_collection.name', 'money-collection', 'deposit-record'),
  ownText('deposit-note', 'money_deposit.note', 'deposit-record'),
  ownText(
    'round-name',
    'conference_round.name',
    'conference-prep',
    'conference-prep-support-addendum',
    'conference-slip',
    'conference-day-schedule',
    'conference-signup',
  ),
  ownText('pd-topic', 'pd_entry.topic', 'pd-log'),
  ownText('pd-provider', 'pd_entry.provider', 'pd-log'),
  ownText('lost-time-category', 'interruption_category.name', 'lost-time-summary'),
  ...NEVER_EXPORTED.filter(({ id }) => id !== 'passphrase').map(({ id, field, scope }) =>
    inGroups(id, field, ...(scope === 'sub-documents' ? (['SUP-D'] as const) : [])),
  ),
];

/** Data that is not free text, with the field groups that may contain it. */
export const NOT_TEXT_FIELDS: readonly Omit<CatalogField, 'id' | 'documents'>[] = [
  { field: 'photo', groups: ['ID-P'] },
  { field: 'month and day of birth', groups: ['ID-B'] },
  { field: 'whether an adult may collect the child', groups: ['FAM-PD'] },
  { field: 'pickup-restriction marker', groups: ['FAM-PM'] },
  { field: 'custody flag', groups: ['FAM-X'] },
  { field: 'support-plan marker', groups: ['SUP-M'] },
  { field: 'health marker', groups: ['HLT-M'] },
  { field: 'severity and type of a health flag', groups: ['HLT-C', 'HLT-F'] },
  { field: 'attendance status, reason, arrival and times out of the room', groups: ['ATT', 'ATT-T'] },
  { field: 'scores, points, percentages and letter marks', groups: ['GRD'] },
  { field: 'behavior counts, severity, kind and times', groups: ['BEH-C', 'INC', 'BEH-D'] },
  { field: 'due dates of follow-ups, whose titles are fixed words', groups: ['FUP'] },
  { field: 'review and renewal dates', groups: ['RDT'] },
  { field: 'times and days of a service', groups: ['SVC', 'SVC-T'] },
  { field: 'date, time, modality and status of an appointment', groups: ['SLOT'] },
  { field: 'dates and amounts of a form', groups: ['FRM'] },
  { field: 'amounts, methods, dates and balances', groups: ['MNY'] },
  { field: 'date of a certificate', groups: ['CRT'] },
  { field: 'way of dismissal', groups: ['DIS'] },
];

/** Returns the fields that a document with these field groups may print, in the order of the catalog. */
export const allowedFieldsFor = (
  templateId: string,
  groups: readonly FieldGroup[],
  catalog: readonly CatalogField[] = FIELD_CATALOG,
): CatalogField[] =>
  catalog.filter(
    (field) =>
      field.groups.some((group) => groups.includes(group)) ||
      field.documents?.some((document) => document === templateId),
  );

/**
 * Returns one item for each promise, not for each field: `private-note` gives three items with the
 * same `fieldId`, and a refusal without promises, such as `adult-note`, gives none. The passphrase
 * is included here, although the catalog omits it, because a screen makes a promise about it.
 */
export const everyPromise = () =>
  NEVER_EXPORTED.flatMap(({ id, promises }) => promises.map((promise) => ({ fieldId: id, ...promise })));

/** Finds promises in the texts of the screens. A test fails if `NEVER_EXPORTED` does not list one of them. */
export const PROMISE_PATTERN =
  /never printed|never exported|Kept for you|\(private\)|\(yours, never|stays in the app|stays in this app|leaves the app|leave the app|Only you ever see|not printed|leave out all of its text|does not print your passphrase|file cabinet|sees only the ones|stops printing/;
