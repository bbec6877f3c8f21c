import { expect, it, vi } from 'vitest';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from './client';

const invoke = vi.fn();
vi.stubGlobal('window', { pellwick: { invoke } });

it('gives the data, or fails with the sentence to show', async () => {
  invoke.mockResolvedValueOnce({ ok: true, data: { years: [] } });
  expect(await invokeMain(IPC.yearList)).toEqual({ years: [] });
  invoke.mockResolvedValueOnce({ ok: true });
  expect(await invokeMain(IPC.yearList)).toBeUndefined();
  invoke.mockResolvedValueOnce({ ok: false, error: 'The year is closed.' });
  await expect(invokeMain(IPC.sectionVoid, { sectionId: 'a', reason: 'b' })).rejects.toThrow(
    new Error('The year is closed.'),
  );
});

// The compiler tests these calls: they break the contract, so they must not compile.
void (() => [
  // @ts-expect-error a misspelled field
  invokeMain(IPC.sectionVoid, { sectionID: 'a', reason: 'b' }),
  // @ts-expect-error a payload for a channel that takes none
  invokeMain(IPC.yearList, {}),
  // @ts-expect-error a channel that no screen may call
  invokeMain(IPC.gradeCopyAssignment, {}),
]);
