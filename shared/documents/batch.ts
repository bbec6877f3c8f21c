import type { DeliveryOutcome } from '../print/replies';

/** A run that makes one document for each child of a list. */

export interface BatchStudent {
  studentId: string;
  /** Differs from the name of every other child in the classes of that year. It is also used in the file name. */
  goesBy: string;
}

/** The outcome for one child's document. */
export interface BatchDocumentRow extends BatchStudent {
  fileName: string;
  /** The size of the PDF with this document. For a combined PDF, the size of the whole set. */
  bytes: number;
  /** The document's id in the child's files, or null if it was not saved there. */
  attachmentId: string | null;
  /** Whether the document is complete and was printed or saved as requested. */
  delivered: boolean;
  /** The number of pages that could not be made. Each is replaced by a sheet that says so. */
  pagesNotMade: number;
  /** Kinds of data that were removed because this document may not carry them, such as "ID-P" for the photo. */
  stripped: string[];
}

export interface BatchResult {
  templateId: string;
  /** One for each child, in the order of the list, even if the document was not made. */
  documents: BatchDocumentRow[];
  combined: boolean;
  stripped: string[];
  /** The outcome for a combined PDF. Null if the teacher closed the save dialog, and for separate documents. */
  delivery: DeliveryOutcome | null;
  /** Whether every document was delivered. */
  delivered: boolean;
  failureReason: string | null;
  /** The path of the combined PDF, or of the folder with all documents. */
  savedTo: string | null;
}
