import type { BatchResult } from '#shared/documents/batch';
import type { Payload } from '#shared/ipc/contract';
import { runForScreen } from '../documents';
import { legalNamesInYear } from '../roster';
import { requireDb, state } from '../state';
import { prepData } from './prep-pages';
import { dayRoster } from './schedule';

/** The prep sheets of everybody who comes on one day, in the order they come. They go into no child's files. */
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
