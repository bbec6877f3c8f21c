import type { AdminDocuments } from '../admin/print';
import type { AttendanceDocuments } from '../attendance/print';
import type { BehaviorDocuments } from '../behavior/print';
import type { ConferencesDocuments } from '../conferences/print';
import type { DocumentsDocuments } from '../documents/print';
import type { EXPORT_MATRIX } from '../export/matrix';
import type { FamilyDocuments } from '../family/print';
import type { FormsDocuments } from '../forms/print';
import type { GradebookDocuments } from '../gradebook/print';
import type { GroupsDocuments } from '../groups/print';
import type { LostTimeDocuments } from '../losttime/print';
import type { PulloutDocuments } from '../pullout/print';
import type { SeatingDocuments } from '../seating/print';
import type { SubfolderDocuments } from '../subfolder/print';
import type { SupportDocuments } from '../support/print';
import type { RecoveryCardDocument } from './recovery-card';

/*
 * Every document that can be printed or saved. A feature adds its own in three steps, and the compiler asks for the
 * last two:
 *
 *   1. `shared/<feature>/print.ts` says what each is made of, and `Documents` below lists that
 *   2. `main/<feature>/papers.ts` reads the data; `provenDocument` proves it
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

type Granted<T extends TemplateId> = Extract<Row, { templateId: T }>['groups'][number];

/** Lets nothing through but what the document's row of the matrix grants: anything else does not compile. */
type Permitted<All extends Record<TemplateId, { payload: object; params: object }>> = {
  [T in TemplateId]: {
    payload: { [G in keyof All[T]['payload']]: G extends Granted<T> ? unknown : never };
    params: object;
  };
};

type Checked<All extends Permitted<All>> = All;

/** What the builder of a document gives. */
export type DocumentData<T extends TemplateId> = Checked<Documents>[T];

/** What its template takes. Anything may be missing: the page is drawn once before its data has come. */
export type Printed<T extends TemplateId> = {
  payload: Partial<DocumentData<T>['payload']>;
  params: Partial<DocumentData<T>['params']>;
};
