import { byLocale, byText } from '../text/order';
import { addDays, addMonths } from '../time';
import type { GeneratedSource, Recurrence } from './kinds';
import type { Todo } from './replies';

/** Rules for due dates and for the order of to-dos. */

/** A title never says anything about a child. The list shows the child's name beside it. */
export const TITLES: Record<GeneratedSource, string> = {
  contact: 'Follow up on a contact home',
  conference: 'Follow up after the conference',
  behavior: 'Follow up on a behavior entry',
  support: 'Support plan review coming up',
  form: 'Form due back',
  deadline: 'Deadline',
  'grading-period': 'Grades due',
};

/** A to-do about a date is due this many weeks or days before that date. Settings can change the numbers. */
export const DEFAULT_LEAD_TIMES = { supportLeadWeeks: 4, gradesDueLeadDays: 3 };

/** Counts from the day on which the to-do was due, not from the day on which it was done. */
export const nextOccurrence = (dueDate: string, recurrence: Recurrence): string =>
  recurrence === 'weekly' ? addDays(dueDate, 7) : addMonths(dueDate, 1);

type Due = Pick<Todo, 'dueDate' | 'doneAt'>;

/** Includes overdue to-dos. */
export const isToday = ({ dueDate, doneAt }: Due, asOf: string) => doneAt === null && dueDate <= asOf;

/** Includes to-dos that are due within seven days, so up to the same weekday of next week. */
export const isThisWeek = (todo: Due, asOf: string) => isToday(todo, addDays(asOf, 7));

export const isOverdue = ({ dueDate, doneAt }: Due, asOf: string) => doneAt === null && dueDate < asOf;

/** Flagged to-dos come first: the teacher's own choice counts more than any date. */
export function sortTodos(todos: readonly Todo[], asOf: string): Todo[] {
  return todos.toSorted(
    (a, b) =>
      Number(b.priority) - Number(a.priority) ||
      Number(isOverdue(b, asOf)) - Number(isOverdue(a, asOf)) ||
      byText(a.dueDate, b.dueDate) ||
      byLocale(a.title, b.title),
  );
}
