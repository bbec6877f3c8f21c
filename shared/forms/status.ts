import { byLocale, byText } from '../text/order';
import type { FormStatus } from './kinds';
import type { Completion, Form, OwedForm } from './replies';

/** Decides who still owes a form, and when it is overdue. */

interface Marked {
  status: FormStatus;
}

export const isOutstanding = (status: FormStatus): boolean => status === 'outstanding';

/**
 * Whether the child has to return the form. An excused child does not, and neither does one whom the form does not concern.
 */
export const isApplicable = (status: FormStatus): boolean => isOutstanding(status) || status === 'returned';

export function completionOf(entries: readonly Marked[]): Completion {
  const countOf = (wanted: FormStatus) => entries.filter(({ status }) => status === wanted).length;
  const returned = countOf('returned');
  const applicable = entries.filter(({ status }) => isApplicable(status)).length;
  return {
    total: entries.length,
    applicable,
    returned,
    outstanding: applicable - returned,
    excused: countOf('excused'),
    notApplicable: countOf('n/a'),
    // A form that nobody has to return is complete.
    percent: applicable === 0 ? 100 : Math.round((returned / applicable) * 100),
  };
}

/** A form that is due today is not overdue yet. */
export const isOverdue = (
  { dueDate }: Pick<Form, 'dueDate'>,
  { outstanding }: Pick<Completion, 'outstanding'>,
  day: string,
): boolean => dueDate < day && outstanding > 0;

type Owing = Pick<OwedForm, 'overdue' | 'dueDate' | 'title'>;

/** Sorts overdue forms first, then by due date. */
export const byUrgency = (a: Owing, b: Owing): number =>
  Number(b.overdue) - Number(a.overdue) || byText(a.dueDate, b.dueDate) || byLocale(a.title, b.title);

export const sortOwed = (owed: readonly OwedForm[]): OwedForm[] => owed.toSorted(byUrgency);
