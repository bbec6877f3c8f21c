import type { FieldGroup } from '../../shared/export/matrix';
import type { Payload } from '../../shared/ipc/contract';
import type { BuiltTemplate } from '../../shared/print/templates';

/** The data of one document. */
export interface BuiltDocument {
  /** All that is about a child, by field group: one value for one child, lists of equal length for a class. */
  payload: { [G in FieldGroup]?: unknown };
  /** What is about no child: the class, dates, labels. It reaches the page unfiltered. */
  params: object;
  /**
   * Writes down that this document exists. Called only for a whole one: on paper, or in a file. What the record says
   * about the data is taken when the document is built, since a print dialog can stay open for minutes.
   */
  whenPrinted?: () => void;
  whenSaved?: () => void;
}

/** What the screen asked for. An empty text counts as absent. */
export type DocumentParams = NonNullable<Payload<'print:template'>['params']>;

export type Builder = (params: DocumentParams) => BuiltDocument;

/** Each feature's builders are `satisfies Partial<Builders>`. */
export type Builders = Record<BuiltTemplate, Builder>;
