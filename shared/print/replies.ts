/** The result of a delivery. Printed means that the printer accepted it, saved that the whole file is on the disk. */
export interface DeliveryOutcome {
  kind: 'print' | 'save' | 'preview';
  /** False for a preview, which never leaves the program. */
  dispatched: boolean;
  /** The printer accepted the document. Whether paper came out is unknown. */
  printed: boolean;
  failureReason: string | null;
  /** The teacher cancelled the print dialog. */
  cancelled: boolean;
  savedTo: string | null;
  bytes: number;
}

export interface PrintTemplateReply {
  templateId: string;
  /** The length of the PDF. */
  bytes: number;
  /** Kinds of data that were removed because this document may not carry them, such as "ID-P" for the photo. */
  stripped: string[];
  /** Null only if the teacher cancelled the save dialog. */
  delivery: DeliveryOutcome | null;
  /** The teacher cancelled the save dialog. */
  cancelled: boolean;
  pagesNotMade?: number;
  /** Whether the page reported that it was drawn. If not, the document may be incomplete. */
  renderReported?: boolean;
  /** The document is a recovery card in the backup folder. It would be lost together with the backups that it opens. */
  savedInsideBackupFolder?: boolean;
}

export interface PrintReplies {
  'print:template': PrintTemplateReply;
}
