import type { Todo } from '#shared/admin/replies';
import type { Reply } from '#shared/ipc/contract';
import { byLocale } from '#shared/text/order';

/** The views of the to-do list. `student` shows the same to-dos as `all`, grouped by child. */
export const TODO_VIEWS = [
  { key: 'today', label: 'Today' },
  { key: 'week', label: 'This week' },
  { key: 'all', label: 'Everything' },
  { key: 'student', label: 'By student' },
  { key: 'done', label: 'Done' },
] as const;
export type TodoView = (typeof TODO_VIEWS)[number]['key'];

type TodoList = Reply<'todo:list'>;

export const nameOf = (students: TodoList['students'], { studentId }: Todo): string | null =>
  studentId && (students.find(({ id }) => id === studentId)?.name ?? 'A student');

interface TodoGroup {
  id: string | null;
  heading: string;
  todos: Todo[];
}

/** Groups to-dos by child, sorted by name. Those about no child come last. */
export function byStudent({ todos, students }: TodoList): TodoGroup[] {
  const groups = new Map<string | null, TodoGroup>();
  for (const todo of todos) {
    const id = todo.studentId;
    const group = groups.get(id) ?? { id, heading: nameOf(students, todo) ?? 'Not about a child', todos: [] };
    group.todos.push(todo);
    groups.set(id, group);
  }
  return [...groups.values()].sort(
    (a, b) => Number(a.id === null) - Number(b.id === null) || byLocale(a.heading, b.heading),
  );
}

/** "due 2026-11-03 · from grading period · repeats weekly" */
export function describeTodo({ dueDate, source, recurrence }: Todo): string {
  const facts = [`due ${dueDate}`];
  if (source !== 'manual') facts.push(`from ${source.replace('-', ' ')}`);
  if (recurrence) facts.push(`repeats ${recurrence}`);
  return facts.join(' · ');
}
