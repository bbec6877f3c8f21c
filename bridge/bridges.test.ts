/*
 * Loads both page bridges over a fake `wire` and checks what they let through, what they refuse
 * and that a page cannot alter them. The tests share the fake and its record of calls, which is
 * not cleared between them.
 */
import { beforeAll, expect, it, vi } from 'vitest';
import type { PageBridge, ProjectorBridge } from '#shared/ipc/contract';

const wire = { call: vi.fn(async () => ({ ok: true })), on: vi.fn(() => () => {}) };
let main: PageBridge;
let projector: ProjectorBridge;

// The fake has to be there before the bridges load. Static imports would run ahead of
// `stubGlobal`, so these are dynamic.
beforeAll(async () => {
  vi.stubGlobal('wire', wire);
  await import('./main');
  await import('./projector');
  ({ pellwick: main, tarnletProjector: projector } = globalThis as unknown as {
    pellwick: PageBridge;
    tarnletProjector: ProjectorBridge;
  });
});

it('sends a call on an allowed channel and no other', async () => {
  expect(await main.invoke('year:list')).toEqual({ ok: true });
  await expect(main.invoke('grade:copy-assignment' as never)).rejects.toThrow(
    'blocked IPC channel: grade:copy-assignment',
  );
  // The whole record holds one call, so the refused channel never reached the wire.
  expect(wire.call.mock.calls).toEqual([['year:list', undefined]]);
});

it('lets each window hear its own events only', () => {
  expect(() => main.on('presentation:render' as never, () => {})).toThrow(
    'blocked IPC event: presentation:render',
  );
  expect(() => projector.on('privacy:conceal-changed', () => {})).toThrow(
    'blocked presentation event: privacy:conceal-changed',
  );
  main.on(main.events.backupStateChanged, () => {});
  projector.on(projector.events.render, () => {});
  // Only the two allowed events count. A subscription in an earlier test would raise this number.
  expect(wire.on).toHaveBeenCalledTimes(2);
});

it('cannot be changed or replaced by the page', () => {
  // `Object.assign` throws when a property cannot be set, so a silent failure cannot pass for
  // protection.
  expect(() => Object.assign(main, { invoke: null })).toThrow(TypeError);
  expect(() => Object.assign(main.events, { printData: 'x' })).toThrow(TypeError);
  expect(() => Object.assign(globalThis, { pellwick: null })).toThrow(TypeError);
  expect(Object.keys(projector)).toEqual(['on', 'events']);
});
