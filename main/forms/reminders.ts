import type { BatchResult } from '#shared/documents/batch';
import type { Payload } from '#shared/ipc/contract';
import { runForScreen } from '../documents';
import { legalNamesInYear, namesInYear } from '../roster';
import { requireDb } from '../state';
import { owingList } from './lists';
import { reminderData } from './pages';
import { requireForm } from './records';

/** Makes a slip for each child who still owes the form. */
export async function makeReminders({
  formId,
  asOf,
  ...delivery
}: Payload<'forms:batch-reminders'>): Promise<BatchResult> {
  const db = requireDb();
  const form = requireForm(db, formId);
  const ids = owingList(db, form, asOf).map(({ id }) => id);
  const called = namesInYear(db, form.yearId, ids);
  const legalName = legalNamesInYear(db, form.yearId, ids);
  const students = ids.map((studentId) => ({ studentId, goesBy: called(studentId) }));
  return runForScreen(
    { templateId: 'form-reminder', students, saveToStudentFile: false, ...delivery },
    (studentId) => reminderData(db, formId, studentId, legalName),
  );
}
