import type { BatchResult } from '#shared/documents/batch';
import type { Payload } from '#shared/ipc/contract';
import { runForScreen } from '../documents';
import { legalNamesInYear } from '../roster';
import { requireDb, state } from '../state';
import { prepData } from './prep-pages';
import { dayRoster } from './schedule';

/**
 * Makes a prep sheet for each child with an appointment on one day, sorted by time. The sheets are not saved to the
 * children's files.
 */
export function batchPrep(request: Payload<'conference:batch-prep'>): Promise<BatchResult> {
  const db = requireDb();
  const { roundId, date, yearId, output, delivery, savePath, saveDir } = request;
  const students = dayRoster(db, roundId, date).map(({ studentId, goesBy }) => ({ studentId, goesBy }));
  const ids = students.map(({ studentId }) => studentId);
  const nameOf = legalNamesInYear(db, yearId, ids);
  return runForScreen(
    {
      templateId: 'conference-prep',
      ...{ output, delivery, savePath, saveDir },
      students,
      saveToStudentFile: false,
    },
    (studentId) => prepData(db, { ...request, studentId, nameOf }, state),
  );
}
