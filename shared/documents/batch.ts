import type { DeliveryOutcome } from '../print/replies';

/** A run that makes one document for each child of a list. */

export interface BatchStudent {
  studentId: string;
  /** Told apart from everybody in the classes of that year, also in the name of the file. */
  goesBy: string;
}

/** What became of one child's document. */
export interface BatchDocumentRow extends BatchStudent {
  fileName: string;
  /** Of the PDF that holds it: in one PDF for everybody, that of the whole set. */
  bytes: number;
  /** Its place in the child's own files. */
  attachmentId: string | null;
  /** It is whole, and went where it was sent. */
  delivered: boolean;
  /** Pages in whose place a sheet says that they could not be made. */
  pagesNotMade: number;
  /** The field groups that the builder offered and the document may not carry. */
  stripped: string[];
}

export interface BatchResult {
  templateId: string;
  /** One for each child, in the order of the list, whatever happened. */
  documents: BatchDocumentRow[];
  combined: boolean;
  stripped: string[];
  /** Of the one PDF for everybody, unless its save box was closed. */
  delivery: DeliveryOutcome | null;
  /** Every document was. */
  delivered: boolean;
  failureReason: string | null;
  /** The one PDF, or the folder that holds all of them. */
  savedTo: string | null;
}
