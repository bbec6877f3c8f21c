/**
 * Defines which data about children may leave the program. A document carries only the field groups in its row. Without a
 * row it cannot be printed or saved. No setting, consent or audience adds a group at run time.
 */

export const FIELD_GROUPS = {
  'ID-GN': 'goes-by name',
  'ID-LN': 'legal name',
  'ID-P': 'photo',
  'ID-S': 'student school ID',
  'ID-Y': 'pronunciation text',
  'ID-B': 'birthday month + day only',
  'ID-BF': 'full date of birth',
  'FAM-C': 'guardian names/phones/emails/preferred language',
  'FAM-PM': 'pickup-restriction marker',
  'FAM-PD': 'pickup details (authorized list incl. explicit not-authorized entries)',
  'FAM-PB': 'do-not-release names only (WHO, never why; no authorized list)',
  'FAM-X': 'custody flag (flag + "see office", never narrative)',
  'FAM-M': 'doctor/insurance',
  'SUP-M': 'support-plan marker',
  'SUP-L': 'designation labels (IEP, 504, RTI tier, ELL, gifted)',
  'SUP-D': 'accommodations detail',
  'SUP-S': 'sub-relevant accommodations (effective + individually marked)',
  'SUP-CON': 'case manager + provider names, priority-1 guardian name + phone',
  'HLT-M': 'health marker only (icon + "health alert — see health page")',
  'HLT-C': 'critical-severity flags + action lines only',
  'HLT-F': 'all flags + action lines, every severity',
  INC: 'the full single-incident record',
  DIS: 'dismissal',
  GRD: 'grades',
  ATT: 'attendance',
  'ATT-T': 'attendance day detail (status + arrival/out-interval times)',
  'BEH-C': 'behavior counts',
  'BEH-D': 'behavior detail',
  OBS: 'observation notes',
  CON: 'contact-log entries',
  CMT: 'teacher-typed report comment',
  FUP: 'open follow-up items (title + due date)',
  TF: 'teacher-authored conference fields',
  RDT: 'support review/renewal dates',
  SVC: 'service fields (type, provider, location, times)',
  'SVC-T': 'sub subset: leave/return times + destination room only',
  SLOT: 'appointment fields',
  RCP: 'recipient guardian name(s)',
  MISS: 'missing-assignment list',
  FRM: 'form fields (title, due date, amount owed)',
  MNY: 'money fields',
  CRT: 'certificate fields (title, reason line, date)',
} as const;

/**
 * Follows the keys of `FIELD_GROUPS`, so a new group is declared by adding a key there. The test
 * also requires that at least one row grants it.
 */
export type FieldGroup = keyof typeof FIELD_GROUPS;

export type Audience =
  'family' | 'teacher' | 'staff' | 'sub' | 'records' | 'classroom-public' | 'office' | 'admin';

export interface MatrixRow {
  readonly templateId: string;
  /** The feature that owns the document. */
  readonly owningModule: string;
  /**
   * `TemplateRegistry.register` compares this with the audience that the template states and
   * throws if they differ. It grants nothing by itself.
   */
  readonly audience: Audience;
  /**
   * May be empty. The document can then still be registered, but `enforceExportPayload` strips
   * every group offered to it.
   */
  readonly groups: readonly FieldGroup[];
  /** Set if the teacher has to confirm this before the document is printed. */
  readonly printConfirmation?: string;
  /**
   * Set if the document has no field group, but contains text by the teacher. That text may name a child, so the document
   * counts as one about children.
   */
  readonly studentBearingFreeText?: true;
}

/**
 * Keeps the literal types of a row: the id stays `'report-card'` instead of `string`, and the
 * groups stay a tuple. `satisfies` checks the row against `MatrixRow` without widening it. When
 * `more` is omitted, the two optional keys are absent from the row.
 */
const row = <Id extends string, const Groups extends readonly FieldGroup[]>(
  templateId: Id,
  owningModule: string,
  audience: Audience,
  groups: Groups,
  more: Pick<MatrixRow, 'printConfirmation' | 'studentBearingFreeText'> = {},
) => ({ templateId, owningModule, audience, groups, ...more }) satisfies MatrixRow;

/**
 * Groups do not imply one another, so a row has to name each one it needs. `grade-summary` lists
 * `ID-GN` without `ID-LN`, and a last name offered under `ID-LN` is therefore stripped. A document
 * needs its row here before it can be registered, with the same module and audience. The order of
 * the rows does not affect lookups.
 */
export const EXPORT_MATRIX = [
  row('report-card', 'M15', 'family', ['ID-GN', 'ID-LN', 'GRD', 'ATT', 'CMT']),
  row('progress-report', 'M15', 'family', ['ID-GN', 'ID-LN', 'GRD', 'ATT', 'BEH-C', 'MISS', 'CMT']),
  row('student-one-pager', 'M15', 'teacher', [
    'ID-GN',
    'ID-LN',
    'ID-P',
    'GRD',
    'ATT',
    'BEH-C',
    'SUP-L',
    'FAM-C',
    'FAM-PB',
    'OBS',
    'FUP',
  ]),
  row('emergency-sheet', 'M8', 'staff', [
    'ID-GN',
    'ID-LN',
    'ID-P',
    'ID-BF',
    'FAM-C',
    'FAM-PD',
    'FAM-X',
    'FAM-M',
    'DIS',
    'HLT-F',
  ]),
  row('emergency-roster', 'M8', 'staff', [
    'ID-GN',
    'ID-LN',
    'ID-P',
    'ID-BF',
    'FAM-C',
    'FAM-PD',
    'FAM-X',
    'FAM-M',
    'DIS',
    'HLT-F',
  ]),
  row('emergency-kit', 'M14', 'staff', [
    'ID-GN',
    'ID-LN',
    'ID-P',
    'FAM-PD',
    'FAM-X',
    'DIS',
    'HLT-C',
    'ATT-T',
  ]),
  row('conference-prep', 'M9', 'teacher', [
    'ID-GN',
    'ID-LN',
    'ID-P',
    'GRD',
    'ATT',
    'BEH-C',
    'SUP-L',
    'CON',
    'TF',
    'FUP',
  ]),
  row('conference-prep-support-addendum', 'M9', 'teacher', ['ID-GN', 'SUP-D']),
  row('conference-slip', 'M9', 'family', ['ID-GN', 'ID-LN', 'RCP', 'SLOT']),
  row('conference-signup', 'M9', 'family', []),
  row('conference-day-schedule', 'M9', 'teacher', ['ID-GN', 'RCP', 'SLOT']),
  row('support-card', 'M11', 'teacher', [
    'ID-GN',
    'ID-LN',
    'ID-P',
    'SUP-L',
    'SUP-D',
    'HLT-F',
    'SUP-CON',
    'RDT',
  ]),
  row('recovery-card', 'M0', 'teacher', []),
  row('incident-report', 'M4', 'records', ['ID-GN', 'ID-LN', 'INC'], {
    printConfirmation: 'official record — includes involved students’ names',
  }),
  row('behavior-summary', 'M4', 'records', ['ID-GN', 'ID-LN', 'BEH-C', 'BEH-D']),
  row('attendance-letter', 'M2', 'family', ['ID-GN', 'ID-LN', 'ID-S', 'ATT']),
  row('attendance-summary', 'M2', 'family', ['ID-GN', 'ID-LN', 'ID-S', 'ATT']),
  row('gradebook-print', 'M3', 'teacher', ['ID-GN', 'ID-LN', 'GRD']),
  row('grade-summary', 'M3', 'teacher', ['ID-GN', 'GRD']),
  row('seating-wall', 'M6', 'classroom-public', ['ID-GN']),
  row('seating-sub', 'M6', 'sub', ['ID-GN', 'ID-P', 'HLT-M']),
  row('sub-packet-cover', 'M14', 'sub', []),
  row('sub-packet-schedule', 'M14', 'sub', []),
  row('sub-packet-procedures', 'M14', 'sub', [], { studentBearingFreeText: true }),
  row('sub-packet-plan', 'M14', 'sub', [], { studentBearingFreeText: true }),
  row('sub-packet-classlist', 'M14', 'sub', ['ID-GN', 'ID-LN', 'ID-P', 'ID-Y', 'HLT-M', 'FAM-PM', 'SUP-M']),
  row('sub-packet-safety', 'M14', 'sub', ['ID-GN', 'HLT-C', 'FAM-X', 'FAM-PM', 'SUP-M', 'SUP-S', 'DIS']),
  row('sub-packet-jobs', 'M14', 'classroom-public', ['ID-GN']),
  row('sub-packet-attendance-grid', 'M14', 'sub', ['ID-GN', 'ID-LN']),
  row('pullout-sub', 'M12', 'sub', ['ID-GN', 'SVC-T']),
  row('pullout-teacher', 'M12', 'teacher', ['ID-GN', 'SVC']),
  row('form-reminder', 'M10', 'family', ['ID-GN', 'ID-LN', 'FRM']),
  row('form-outstanding', 'M10', 'teacher', ['ID-GN', 'ID-LN', 'FRM']),
  row('money-collection', 'M19', 'teacher', ['ID-GN', 'ID-LN', 'MNY']),
  row('deposit-record', 'M19', 'office', ['ID-GN', 'ID-LN', 'MNY']),
  row('job-board', 'M7', 'classroom-public', ['ID-GN']),
  row('group-print', 'M7', 'classroom-public', ['ID-GN']),
  row('rotation-print', 'M7', 'classroom-public', ['ID-GN']),
  row('roster-merge-nametag', 'M15', 'classroom-public', ['ID-GN']),
  row('roster-merge-deskplate', 'M15', 'classroom-public', ['ID-GN']),
  row('roster-merge-label', 'M15', 'teacher', ['ID-GN', 'ID-LN']),
  row('roster-merge-checklist', 'M15', 'teacher', ['ID-GN', 'ID-LN']),
  row('roster-merge-birthday', 'M15', 'classroom-public', ['ID-GN', 'ID-B']),
  row('certificate', 'M15', 'family', ['ID-GN', 'CRT']),
  row('sub-return-sheet', 'M14', 'sub', ['ID-GN', 'ID-LN']),
  row('csv-gradebook', 'M3', 'teacher', ['ID-GN', 'ID-LN', 'ID-S', 'GRD']),
  row('csv-attendance', 'M2', 'teacher', ['ID-GN', 'ID-LN', 'ID-S', 'ATT']),
  row('lost-time-summary', 'M18', 'admin', []),
  row('pd-log', 'M19', 'teacher', []),
] as const satisfies readonly MatrixRow[];

/**
 * Built once on loading and keyed by plain `string`, so that any id can be looked up. A `Map`
 * keeps the last value for a repeated key: with two rows for one id, the earlier would vanish
 * without an error here, which is why `validateMatrix` has to look at the array and not at this
 * map.
 */
const rows: ReadonlyMap<string, MatrixRow> = new Map(EXPORT_MATRIX.map((entry) => [entry.templateId, entry]));

/**
 * Returns `undefined` for an unknown id and leaves the reaction to the caller: the two checks
 * below answer false, while `TemplateRegistry.register` throws.
 */
export const matrixRow = (templateId: string): MatrixRow | undefined => rows.get(templateId);

/**
 * Denies by default: an unknown document, an undeclared group and a group missing from the row all
 * give false. Accepts any string as the group, so callers need not narrow it first.
 */
export const isGroupAllowed = (templateId: string, group: string): boolean =>
  matrixRow(templateId)?.groups.some((granted) => granted === group) ?? false;

/**
 * False has two meanings: the document carries nothing about children, or it has no row. A caller
 * that must tell these apart has to use `matrixRow`. For example, `sub-packet-cover` has a row but
 * neither groups nor the free-text mark, and gives the same answer as an unknown id.
 */
export function isStudentBearing(templateId: string): boolean {
  const entry = matrixRow(templateId);
  return entry !== undefined && (entry.groups.length > 0 || entry.studentBearingFreeText === true);
}

export class MatrixInvalid extends Error {
  constructor(message: string) {
    super(message);
    this.name = 'MatrixInvalid';
  }
}

/** Throws if the matrix breaks one of its rules. Only the test in `matrix.test.ts` calls this. */
export function validateMatrix(matrix: readonly MatrixRow[] = EXPORT_MATRIX): void {
  // Collects the ids of the rows already checked. The loop throws at the first broken rule, so one
  // run reports one problem.
  const seen = new Set<string>();
  for (const { templateId, groups } of matrix) {
    // Guards against rows that were cast to the type. This has to come before the patterns,
    // because `test` converts its argument to a string: a missing id would become `undefined`,
    // which passes as a lowercase id.
    if (typeof templateId !== 'string' || templateId === '') {
      throw new MatrixInvalid('matrix row has no templateId');
    }
    // These ids would fail the next pattern too. Checking for separators first gives `a b` or
    // `a/b` the message that explains the real rule, one id for each row.
    if (/[,\s/|]/.test(templateId)) {
      throw new MatrixInvalid(
        `matrix row "${templateId}" looks like a combined-ID row; every row must name exactly one templateId`,
      );
    }
    if (!/^[a-z0-9-]+$/.test(templateId)) {
      throw new MatrixInvalid(`matrix templateId "${templateId}" is not a lowercase kebab-case id`);
    }
    // Has to run before the id is added below; otherwise every row would count as its own
    // duplicate.
    if (seen.has(templateId)) {
      throw new MatrixInvalid(
        `templateId "${templateId}" appears in more than one matrix row. Duplicate rows and restatements are invalid — a template has exactly one row.`,
      );
    }
    seen.add(templateId);
    groups.forEach((group, index) => {
      // Looks at own keys only. With `in`, an inherited name such as `toString` would pass as a
      // declared group.
      if (!Object.hasOwn(FIELD_GROUPS, group)) {
        throw new MatrixInvalid(`matrix row "${templateId}" uses undeclared field group "${group}"`);
      }
      // `indexOf` gives the first position of a group. In `['GRD', 'GRD']`, the second entry has
      // index 1 but is found at 0, so it is a repeat.
      if (groups.indexOf(group) !== index) {
        throw new MatrixInvalid(`matrix row "${templateId}" lists field group "${group}" twice`);
      }
    });
  }
}
