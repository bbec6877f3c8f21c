import { DEFAULT_STATUS, type FormStatus } from '#shared/forms/kinds';
import type { Form, FormEntry, ListedForm, OwedForm } from '#shared/forms/replies';
import { byUrgency, completionOf, isOutstanding, isOverdue, sortOwed } from '#shared/forms/status';
import { goesBy, type StudentName } from '#shared/roster/names';
import { type Owned, ownedBy } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { displayNamesInYear, resolveCanonical } from '../roster';
import { formsOfYear, requireForm } from './records';

/**
 * Selects forms with the children on their lists. A child has to return a form if they are in one of its classes on the day
 * it is due, or on `:asOf` if that is given. Who is in the class today does not matter: children who leave before the due
 * date, or join after it, do not owe the form.
 * A child without a mark still owes the form. The mark may be stored under a record that was merged into the child's. The
 * join uses `rowid`, which SQLite finds in the index alone. For the `id` it would have to read the mark's row as well.
 */
const LISTED = `
  FROM form
  JOIN form_section ON form_section.form_id = form.id
  JOIN enrollment ON enrollment.section_id = form_section.section_id
  JOIN student ON student.id = enrollment.student_id
  LEFT JOIN form_status AS mark ON mark.rowid = coalesce(
    (SELECT rowid FROM form_status WHERE form_id = form.id AND student_id = student.id),
    (SELECT form_status.rowid FROM student_alias JOIN form_status ON form_id = form.id AND student_id = alias_id
     WHERE canonical_id = student.id ORDER BY alias_id LIMIT 1))
  WHERE form.voided_at IS NULL AND enrollment.voided_at IS NULL AND student.voided_at IS NULL
    AND join_date <= coalesce(:asOf, due_date) AND (leave_date IS NULL OR leave_date >= coalesce(:asOf, due_date))`;

const STATUS = `coalesce(mark.status, '${DEFAULT_STATUS}')`;

export interface ListedChild extends StudentName {
  id: string;
  status: FormStatus;
  changedAt: string | null;
}

function formList(db: Db, { id: formId }: Form, asOf?: string): ListedChild[] {
  return sql<ListedChild>(
    db,
    `SELECT DISTINCT student.id, first_name, last_name, preferred_name, ${STATUS} AS status,
                     mark.changed_at AS changedAt
     ${LISTED} AND form.id = :formId ORDER BY last_name, first_name, student.id`,
  ).all({ formId, asOf: asOf ?? null });
}

export const owingList = (db: Db, form: Form, asOf?: string): ListedChild[] =>
  formList(db, form, asOf).filter(({ status }) => isOutstanding(status));

export function formRoster(db: Db, formId: string, asOf?: string): FormEntry[] {
  const form = requireForm(db, formId);
  const children = formList(db, form, asOf);
  const ids = children.map(({ id }) => id);
  const nameOf = displayNamesInYear(db, form.yearId, ids);
  return children.map(({ id, status, changedAt, ...child }) => ({
    ...{ studentId: id, goesBy: goesBy(child), lastName: child.last_name, name: nameOf(id) },
    ...{ status, changedAt },
  }));
}

export const outstandingFor = (db: Db, formId: string, asOf?: string): FormEntry[] =>
  formRoster(db, formId, asOf).filter(({ status }) => isOutstanding(status));

/** Returns all forms of a year, or only those that went to one class. */
export function listForms(db: Db, yearId: string, day: string, sectionId?: string): ListedForm[] {
  const marks = sql<Owned<{ studentId: string; status: FormStatus }>>(
    db,
    `SELECT DISTINCT form.id AS owner, student.id AS studentId, ${STATUS} AS status
     ${LISTED} AND form.year_id = :yearId`,
  ).all({ yearId, asOf: null });
  return formsOfYear(db, yearId)
    .filter(({ sectionIds }) => sectionId === undefined || sectionIds.includes(sectionId))
    .map((form) => {
      const completion = completionOf(ownedBy(marks, form.id));
      return { ...form, completion, overdue: isOverdue(form, completion, day) };
    })
    .sort(byUrgency);
}

/**
 * Counts the forms that `listForms` calls overdue. This runs at every change of screen, so it reads each form only up to the
 * first child who owes it.
 */
export function overdueCount(db: Db, yearId: string, day: string): number {
  const counted = sql<{ count: number }>(
    db,
    `SELECT count(*) AS count FROM form AS late
     WHERE year_id = :yearId AND due_date < :day
       AND EXISTS (SELECT 1 ${LISTED} AND form.id = late.id AND ${STATUS} = 'outstanding')`,
  ).get({ yearId, day, asOf: null });
  return counted?.count ?? 0;
}

/** Returns the forms that one child still owes. */
export function owedBy(db: Db, studentId: string, yearId: string, day: string): OwedForm[] {
  const owing = sql<{ id: string }>(
    db,
    `SELECT DISTINCT form.id
     ${LISTED} AND form.year_id = :yearId AND student.id = :studentId AND ${STATUS} = 'outstanding'`,
  )
    .all({ yearId, studentId: resolveCanonical(db, studentId), asOf: null })
    .map(({ id }) => id);
  return sortOwed(
    formsOfYear(db, yearId)
      .filter(({ id }) => owing.includes(id))
      .map(({ id: formId, title, dueDate, needsSignature, amountCents }) => ({
        ...{ formId, title, dueDate, needsSignature, amountCents },
        overdue: dueDate < day,
      })),
  );
}
