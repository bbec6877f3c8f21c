import type { Todo, TodoInsightState } from '#shared/admin/replies';
import type { Payload } from '#shared/ipc/contract';
import { type Db, sql } from '../db/sql';
import { TodoError } from './error';
import { createTodo, findTodos } from './todos';

/** Items that the teacher made of an insight. Nothing else ever makes one. */

const PREFIX = 'insight:';

export function createFromInsight(
  db: Db,
  { yearId, occurrenceKey, title, dueDate }: Payload<'todo:from-insight'>,
): Todo {
  const occurrence = sql<{ studentId: string }>(
    db,
    'SELECT student_id AS studentId FROM insight_occurrence WHERE occurrence_key = ?',
  ).get(occurrenceKey);
  if (!occurrence) throw new TodoError('That insight is not one this app has shown.');
  const source = { source: 'insight', sourceKey: PREFIX + occurrenceKey } as const;
  return createTodo(db, { yearId, title, dueDate, ...source, ...occurrence });
}

export const todoForInsight = (db: Db, occurrenceKey: string): TodoInsightState =>
  todosForInsights(db, [occurrenceKey]).get(occurrenceKey) ?? { completed: [] };

/** What became of each of these insights on the list, in one query. Those that never came there are left out. */
export function todosForInsights(db: Db, occurrenceKeys: string[]): Map<string, TodoInsightState> {
  const states = new Map<string, TodoInsightState>();
  const todos = findTodos(
    db,
    `source = 'insight' AND source_key IN (SELECT value FROM json_each(:keys)) ORDER BY done_at DESC, rowid DESC`,
    { keys: JSON.stringify(occurrenceKeys.map((key) => PREFIX + key)) },
  );
  for (const todo of todos) {
    const key = (todo.sourceKey ?? '').slice(PREFIX.length);
    const state = states.get(key) ?? { completed: [] };
    const { id, title, dueDate, doneAt } = todo;
    if (doneAt) state.completed.push({ id, title, dueDate, doneAt });
    else state.open = todo;
    states.set(key, state);
  }
  return states;
}
