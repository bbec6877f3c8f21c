import { expect, it, vi } from 'vitest';
import { validateIpc } from '#shared/ipc/validate';
import { todoStatesOf } from './todo-states';

it('asks about more cards than one call takes', async () => {
  const invoke = vi.fn(async (channel, payload) => {
    validateIpc(channel, payload);
    const states = payload.occurrenceKeys.map((key: string) => [key, { completed: [] }]);
    return { ok: true, data: { states: Object.fromEntries(states) } };
  });
  vi.stubGlobal('window', { pellwick: { invoke } });
  const keys = Array.from({ length: 1001 }, (_, card) => `card ${card}`);
  expect([...(await todoStatesOf(keys)).keys()]).toEqual(keys);
});
