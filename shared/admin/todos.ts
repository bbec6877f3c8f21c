import { byLocale, byText } from '../text/order';
import { addDays, addMonths } from '../time';
import type { GeneratedSource, Recurrence } from './kinds';
import type { Todo } from './replies';

/** What is due when, and what comes first. */

/** Titles say nothing about a child: the name is put beside them where the list is shown. */
export const TITLES: Record<GeneratedSource, string> = {
  contact: 'Follow up on a contact home',
  conference: 'Follow up after the conference',
  behavior: 'Follow up on a behavior entry',
  support: 'Support plan review coming up',
  form: 'Form due back',
  deadline: 'Deadline',
  'grading-period': 'Grades due',
};

/** How long before its date an item is due, unless a setting says otherwise. */
export const DEFAULT_LEAD_TIMES = { supportLeadWeeks: 4, gradesDueLeadDays: 3 };

/** One step from the date it was due, not from the day it was done. */
export const nextOccurrence = (dueDate: string, recurrence: Recurrence): string =>
  recurrence === 'weekly' ? addDays(dueDate, 7) : addMonths(dueDate, 1);

type Due = Pick<Todo, 'dueDate' | 'doneAt'>;

/** What was missed stays on today's list. */
export const isToday = ({ dueDate, doneAt }: Due, asOf: string) => doneAt === null && dueDate <= asOf;

/** Up to the same weekday of next week. */
export const isThisWeek = (todo: Due, asOf: string) => isToday(todo, addDays(asOf, 7));

export const isOverdue = ({ dueDate, doneAt }: Due, asOf: string) => doneAt === null && dueDate < asOf;

/** A flag that the teacher set outranks anything worked out. */
export function sortTodos(todos: readonly Todo[], asOf: string): Todo[] {
  return todos.toSorted(
    (a, b) =>
      Number(b.priority) - Number(a.priority) ||
      Number(isOverdue(b, asOf)) - Number(isOverdue(a, asOf)) ||
      byText(a.dueDate, b.dueDate) ||
      byLocale(a.title, b.title),
  );
}
