import type { TodoInsightState } from '#shared/admin/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';

/** The largest number of keys that one call accepts. */
const BATCH = 500;

export type TodoStates = ReadonlyMap<string, TodoInsightState>;

/** Returns the to-dos that the teacher has made from these cards, by the key of the card. */
export async function todoStatesOf(keys: readonly string[]): Promise<TodoStates> {
  const starts = keys.map((_, index) => index).filter((index) => index % BATCH === 0);
  const answers = await Promise.all(
    starts.map((start) =>
      invokeMain(IPC.todoForInsights, { occurrenceKeys: keys.slice(start, start + BATCH) }),
    ),
  );
  return new Map(answers.flatMap(({ states }) => Object.entries(states)));
}
