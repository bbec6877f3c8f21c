/** What became of a document. A print counts from the printer's answer, a saved file from what stands on the disk. */
export interface DeliveryOutcome {
  kind: 'print' | 'save' | 'preview';
  /** Whether it was meant to leave the program at all. */
  dispatched: boolean;
  /** The printer accepted the job. Whether paper came out, nobody here can know. */
  printed: boolean;
  failureReason: string | null;
  /** The teacher closed the print dialog. */
  cancelled: boolean;
  savedTo: string | null;
  bytes: number;
}

export interface PrintTemplateReply {
  templateId: string;
  /** The length of the PDF. */
  bytes: number;
  /** The field groups that the builder offered and the document may not carry. */
  stripped: string[];
  /** Null only when the save dialog was closed. */
  delivery: DeliveryOutcome | null;
  /** The teacher closed the save dialog. */
  cancelled: boolean;
  pagesNotMade?: number;
  /** The page said that it was done; without that, nobody knows what stands on it. */
  renderReported?: boolean;
  /** A recovery card that would be lost together with the backups it opens. */
  savedInsideBackupFolder?: boolean;
}

export interface PrintReplies {
  'print:template': PrintTemplateReply;
}
