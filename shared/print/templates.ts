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
 * Lists every document that can be printed or saved. A feature adds its own in three steps. If step 2 or 3 is missing, the
 * program does not compile.
 *
 *     1. Declare its data in `shared/<feature>/print.ts`, and add that type to `Documents` below.
 *     2. Read the data in `main/<feature>/papers.ts`, and test that with `provenDocument`.
 *     3. Draw the document in `renderer/print/templates/<feature>.tsx`.
 */

type Row = (typeof EXPORT_MATRIX)[number];

export type TemplateId = Exclude<Row['templateId'], `csv-${string}`>;

/**
 * The data of each document. `payload` has all that is about a child, by field group: one value for a document about one
 * child, lists of equal length for a class. `params` has what is about no child: the class, dates, labels. It reaches the
 * page unfiltered.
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

/** Causes a compile error if a payload has a field group that the export matrix does not grant to the document. */
type Permitted<All extends Record<TemplateId, { payload: object; params: object }>> = {
  [T in TemplateId]: {
    payload: { [G in keyof All[T]['payload']]: G extends Granted<T> ? unknown : never };
    params: object;
  };
};

type Checked<All extends Permitted<All>> = All;

/** The data that the document's builder returns. */
export type DocumentData<T extends TemplateId> = Checked<Documents>[T];

/** The data that the document's template gets. All of it is optional: the page is drawn once before the data arrives. */
export type Printed<T extends TemplateId> = {
  payload: Partial<DocumentData<T>['payload']>;
  params: Partial<DocumentData<T>['params']>;
};
