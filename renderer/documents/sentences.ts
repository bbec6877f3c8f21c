import type { BatchDocumentRow, BatchResult } from '#shared/documents/batch';
import { endSentence } from '#shared/text/sentence';

/** Describes the result of a run. Counts only the documents that really arrived or were filed. */
export function batchResultSentence(result: BatchResult, wasPrinted = false): string {
  const { documents, delivered, failureReason, savedTo } = result;
  const count = documents.length;
  if (result.combined) {
    const place = savedTo ?? 'the file you chose';
    if (delivered) return `${count} ${count === 1 ? 'report' : 'reports'} in one PDF, saved to ${place}.`;
    const reason = failureReason ?? 'nothing was written.';
    return savedTo === null ? `Not saved: ${reason}` : `Saved to ${place}, but look at it: ${reason}`;
  }

  const filed = documents.filter(({ attachmentId }) => attachmentId !== null).length;
  const arrived = documents.filter((row) => row.delivered).length;
  if (!delivered) {
    const reason = endSentence(failureReason ?? 'The documents were not sent anywhere.');
    if (filed === 0 && arrived === 0) return `Nothing was produced. ${reason}`;
    const also = filed > 0 && ` and ${filed} ${filed === 1 ? 'was' : 'were'} filed to student files`;
    return `${arrived} of ${count} documents arrived${also || ''}. ${reason}`;
  }
  const parts = [
    filed > 0 && (filed === count ? 'filed to each student’s own file' : `filed to ${filed} student file(s)`),
    savedTo !== null && `saved to ${savedTo}`,
    wasPrinted && 'sent to the printer',
  ];
  return `${count} document(s) ${parts.filter(Boolean).join(', and ') || 'sent to the printer'}.`;
}

export interface ShownRow {
  id: string;
  student: string;
  file: string;
  size: string;
  arrived: string;
}

/** Returns the rows of the table that lists the documents, or none if nothing was made. */
export function shownRows({ documents, combined, savedTo }: BatchResult): ShownRow[] {
  if (documents.every(({ bytes }) => bytes === 0)) return [];
  // In one PDF for the whole class, the copies have no file names of their own.
  const shared = savedTo?.split(/[\\/]/).at(-1) ?? '—';
  return documents.map((row) => ({
    id: row.studentId,
    student: row.goesBy,
    file: combined ? shared : row.fileName,
    size: `${Math.round(row.bytes / 1024)} KB`,
    arrived: arrivalOf(row),
  }));
}

function arrivalOf({ attachmentId, delivered, pagesNotMade }: BatchDocumentRow): string {
  if (delivered) return attachmentId ? 'filed' : 'yes';
  if (pagesNotMade > 0) return 'not whole';
  return attachmentId ? 'filed, not delivered' : 'no';
}
