import type { BatchResult } from '#shared/documents/batch';
import type { Payload } from '#shared/ipc/contract';
import { goesBy, legalName } from '#shared/roster/names';
import { runForScreen } from '../documents';
import { requireDb } from '../state';
import { owingList } from './lists';
import { reminderData } from './pages';
import { requireForm } from './records';

/** A slip for each child who still owes the form. */
export async function makeReminders({
  formId,
  asOf,
  ...delivery
}: Payload<'forms:batch-reminders'>): Promise<BatchResult> {
  const db = requireDb();
  const students = owingList(db, requireForm(db, formId), asOf).map((child) => ({
    studentId: child.id,
    goesBy: goesBy(child),
    fullName: legalName(child),
  }));
  return runForScreen(
    { templateId: 'form-reminder', students, saveToStudentFile: false, ...delivery },
    (studentId) => reminderData(db, formId, studentId),
  );
}
