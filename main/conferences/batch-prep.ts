import type { BatchResult } from '#shared/documents/batch';
import type { Payload } from '#shared/ipc/contract';
import { runForScreen } from '../documents';
import { requireDb, state } from '../state';
import { prepData } from './prep-pages';
import { dayRoster } from './schedule';

/** The prep sheets of everybody who comes on one day, in the order they come. They go into no child's files. */
export function batchPrep(request: Payload<'conference:batch-prep'>): Promise<BatchResult> {
  const db = requireDb();
  const { roundId, date, output, delivery, savePath, saveDir } = request;
  return runForScreen(
    {
      templateId: 'conference-prep',
      ...{ output, delivery, savePath, saveDir },
      students: dayRoster(db, roundId, date).map(({ studentId, goesBy }) => ({
        studentId,
        goesBy,
        fullName: goesBy,
      })),
      saveToStudentFile: false,
    },
    (studentId) => prepData(db, { ...request, studentId }, state),
  );
}
