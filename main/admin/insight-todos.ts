import type { Todo, TodoInsightState } from '#shared/admin/replies';
import type { Payload } from '#shared/ipc/contract';
import { type Db, sql } from '../db/sql';
import { seenBefore } from '../insights';
import { TodoError } from './error';
import { createTodo, findTodos } from './todos';

/** To-dos that the teacher made from an insight, such as a card about missing work. The program never makes one. */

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

/**
 * Returns the to-dos that were made from each insight, and leaves out insights without any. The key of an insight contains
 * its dates, so it changes when the oldest day is no longer counted. To-dos with an earlier key are included, unless the
 * insight has become more urgent or has new missing work.
 */
export function todosForInsights(db: Db, occurrenceKeys: string[]): Map<string, TodoInsightState> {
  const listed = sql<{ key: string; todoId: string }>(
    db,
    `SELECT card.value ->> 'key' AS "key", todo.id AS todoId
     FROM json_each(:cards) AS card JOIN todo ON source_key = :prefix || (card.value ->> 'seenKey')
     WHERE source = 'insight' AND todo.created_at >= card.value ->> 'changedAt'`,
  ).all({ cards: JSON.stringify(seenBefore(db, occurrenceKeys)), prefix: PREFIX });
  const todos = findTodos(db, 'id IN (SELECT value FROM json_each(:ids)) ORDER BY done_at DESC, rowid DESC', {
    ids: JSON.stringify(listed.map(({ todoId }) => todoId)),
  });
  const states = new Map<string, TodoInsightState>();
  for (const todo of todos)
    for (const { key } of listed.filter(({ todoId }) => todoId === todo.id)) {
      const state = states.get(key) ?? { completed: [] };
      const { id, title, dueDate, doneAt } = todo;
      if (doneAt) state.completed.push({ id, title, dueDate, doneAt });
      else state.open = todo;
      states.set(key, state);
    }
  return states;
}
