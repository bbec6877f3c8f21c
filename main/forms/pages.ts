import type { PrintedForm } from '#shared/forms/print';
import type { Form } from '#shared/forms/replies';
import type { DocumentData } from '#shared/print/templates';
import { legalName } from '#shared/roster/names';
import { formatCents } from '#shared/text/money';
import { todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import { sectionName } from '../db/year';
import { namesOf } from '../documents';
import { namesInYear, studentNames } from '../roster';
import { FormsError } from './error';
import { owingList } from './lists';
import { requireForm } from './records';

const printedForm = ({ title, dueDate, amountCents, needsSignature }: Form): PrintedForm => ({
  ...{ title, dueDate, amountCents, needsSignature },
  amountLabel: amountCents === null ? null : formatCents(amountCents),
});

/** Returns the data for the slip that goes home with one child. */
export function reminderData(
  db: Db,
  formId: string,
  studentId: string,
  nameOf?: (studentId: string) => string,
): DocumentData<'form-reminder'> {
  const form = requireForm(db, formId);
  const student = studentNames(db, [studentId]).get(studentId);
  if (!student) throw new FormsError('That student is not on file.');
  return {
    payload: {
      ...namesOf(db, { ...student, id: studentId }, { yearId: form.yearId, nameOf }),
      FRM: printedForm(form),
    },
    params: { sentDate: form.sentDate, generatedOn: todayIso() },
  };
}

/**
 * Returns the data for the list of all children who owe the form. `sectionId` does not shorten the list: it only adds the
 * name of a class.
 */
export function outstandingData(
  db: Db,
  formId: string,
  { asOf, sectionId }: { asOf?: string; sectionId?: string } = {},
): DocumentData<'form-outstanding'> {
  const form = requireForm(db, formId);
  const owing = owingList(db, form, asOf);
  const ids = owing.map(({ id }) => id);
  return {
    payload: {
      'ID-GN': ids.map(namesInYear(db, form.yearId, ids)),
      'ID-LN': owing.map(legalName),
      FRM: printedForm(form),
    },
    params: {
      sentDate: form.sentDate,
      asOf: asOf ?? form.dueDate,
      sectionName: sectionId ? sectionName(db, sectionId) : '',
      count: owing.length,
      generatedOn: todayIso(),
      handling: 'Teacher’s list — the names of children who have not returned this.',
    },
  };
}
