import type { AdminDocuments, AdminPapersToCome } from '../admin/print';
import type { AttendanceDocuments, AttendancePapersToCome } from '../attendance/print';
import type { BehaviorDocuments, BehaviorPapersToCome } from '../behavior/print';
import type { ConferencesDocuments, ConferencesPapersToCome } from '../conferences/print';
import type { DocumentsDocuments, DocumentsPapersToCome } from '../documents/print';
import type { EXPORT_MATRIX } from '../export/matrix';
import type { FamilyDocuments, FamilyPapersToCome } from '../family/print';
import type { FormsDocuments, FormsPapersToCome } from '../forms/print';
import type { GradebookDocuments } from '../gradebook/print';
import type { GroupsDocuments, GroupsPapersToCome } from '../groups/print';
import type { LostTimeDocuments, LostTimePapersToCome } from '../losttime/print';
import type { PulloutDocuments } from '../pullout/print';
import type { SeatingDocuments, SeatingPapersToCome } from '../seating/print';
import type { SubfolderDocuments, SubfolderPapersToCome } from '../subfolder/print';
import type { SupportDocuments } from '../support/print';
import type { RecoveryCardDocument } from './recovery-card';

/*
 * Every document that can be printed or saved. A feature adds its own in three steps, and the compiler asks for the
 * last two:
 *
 *   1. `shared/<feature>/print.ts` says what each is made of, and takes it off the documents to come
 *   2. `main/print/builders/<feature>.ts` reads the data; `provenDocument` proves it
 *   3. `renderer/print/templates/<feature>.tsx` draws it
 */

type Row = (typeof EXPORT_MATRIX)[number];

export type TemplateId = Exclude<Row['templateId'], `csv-${string}`>;

/**
 * What each document is made of. `payload` is all that is about a child, by field group: one value for one child, lists
 * of equal length for a class. `params` is about no child: the class, dates, labels. They reach the page unfiltered.
 */
interface Documents
  extends RecoveryCardDocument,
    GradebookDocuments,
    SupportDocuments,
    PulloutDocuments,
    AttendanceDocuments,
    BehaviorDocuments,
    LostTimeDocuments,
    GroupsDocuments,
    SeatingDocuments,
    FamilyDocuments,
    DocumentsDocuments,
    SubfolderDocuments,
    ConferencesDocuments,
    FormsDocuments,
    AdminDocuments {}

type Among<Some extends TemplateId> = Some;

/** Documents that cannot be made yet, each listed by its own feature. */
type TemplateToCome = Among<
  | AttendancePapersToCome
  | BehaviorPapersToCome
  | LostTimePapersToCome
  | GroupsPapersToCome
  | SeatingPapersToCome
  | FamilyPapersToCome
  | DocumentsPapersToCome
  | SubfolderPapersToCome
  | ConferencesPapersToCome
  | FormsPapersToCome
  | AdminPapersToCome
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
