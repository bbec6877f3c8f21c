import type { EXPORT_MATRIX } from '../export/matrix';
import type { GradebookDocuments } from '../gradebook/print';
import type { PulloutDocuments } from '../pullout/print';
import type { SupportDocuments } from '../support/print';
import type { RecoveryCardDocument } from './recovery-card';

/*
 * Every document that can be printed or saved. A feature adds its own in four steps, and the compiler asks for the
 * last three:
 *
 *   1. `shared/<feature>/print.ts` says what each is made of, and `Documents` below lists that
 *   2. the list of documents to come gets shorter
 *   3. `main/print/builders/<feature>.ts` reads the data; `provenDocument` of `main/print/proof` proves it
 *   4. `renderer/print/templates/<feature>.tsx` draws it
 */

type Row = (typeof EXPORT_MATRIX)[number];

export type TemplateId = Exclude<Row['templateId'], `csv-${string}`>;

/**
 * What each document is made of. `payload` is all that is about a child, by field group: one value for one child, lists
 * of equal length for a class. `params` is about no child: the class, dates, labels. They reach the page unfiltered.
 */
interface Documents extends RecoveryCardDocument, GradebookDocuments, SupportDocuments, PulloutDocuments {}

type Among<Some extends TemplateId> = Some;

/** Documents whose feature is still to come. A feature that is built takes its own off, and nothing is ever added. */
type TemplateToCome = Among<
  | 'attendance-letter'
  | 'attendance-summary'
  | 'incident-report'
  | 'behavior-summary'
  | 'lost-time-summary'
  | 'job-board'
  | 'group-print'
  | 'rotation-print'
  | 'seating-wall'
  | 'seating-sub'
  | 'emergency-sheet'
  | 'emergency-roster'
  | 'form-reminder'
  | 'form-outstanding'
  | 'conference-prep'
  | 'conference-prep-support-addendum'
  | 'conference-slip'
  | 'conference-day-schedule'
  | 'conference-signup'
  | 'sub-packet-cover'
  | 'sub-packet-schedule'
  | 'sub-packet-classlist'
  | 'sub-packet-safety'
  | 'sub-packet-procedures'
  | 'sub-packet-plan'
  | 'sub-packet-jobs'
  | 'sub-packet-attendance-grid'
  | 'sub-return-sheet'
  | 'emergency-kit'
  | 'report-card'
  | 'progress-report'
  | 'student-one-pager'
  | 'certificate'
  | 'roster-merge-nametag'
  | 'roster-merge-deskplate'
  | 'roster-merge-label'
  | 'roster-merge-checklist'
  | 'roster-merge-birthday'
  | 'money-collection'
  | 'deposit-record'
  | 'pd-log'
>;

/** Each of these has a builder in main and a template on the print page; the compiler names those that are missing. */
export type BuiltTemplate = Exclude<TemplateId, TemplateToCome>;

type Granted<T extends TemplateId> = Extract<Row, { templateId: T }>['groups'][number];

/** Lets nothing through but what the document's row of the matrix grants: anything else does not compile. */
type Permitted<All extends Record<BuiltTemplate, { payload: object; params: object }>> = {
  [T in BuiltTemplate]: {
    payload: { [G in keyof All[T]['payload']]: G extends Granted<T> ? unknown : never };
    params: object;
  };
};

type Checked<All extends Permitted<All>> = All;

/** What the builder of a document gives. */
export type DocumentData<T extends BuiltTemplate> = Checked<Documents>[T];

/** What its template takes. Anything may be missing: the page is drawn once before its data has come. */
export type Printed<T extends BuiltTemplate> = {
  payload: Partial<DocumentData<T>['payload']>;
  params: Partial<DocumentData<T>['params']>;
};
