import type { Payload } from '#shared/ipc/contract';
import type { DocumentData, TemplateId } from '#shared/print/templates';

/**
 * Write down that a document exists. Called only for a whole one: on paper, or in a file. What the record says about
 * the data is taken when the document is built, since a print dialog can stay open for minutes.
 */
interface Records {
  whenPrinted?: () => void;
  whenSaved?: () => void;
}

export interface BuiltDocument extends Records {
  payload: Readonly<Record<string, unknown>>;
  params: object;
}

/** What the screen asked for. An empty text counts as absent. */
export type DocumentParams = NonNullable<Payload<'print:template'>['params']>;

/** Each feature's builders are `satisfies Partial<Builders>`. */
export type Builders = { [T in TemplateId]: (params: DocumentParams) => DocumentData<T> & Records };
