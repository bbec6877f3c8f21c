import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { claimSingleInstance } from './single-instance';

test.each<[string, (folder: string) => void]>([
  ['at the first start', () => {}],
  [
    'after a power cut has damaged the lock',
    (folder) => {
      mkdirSync(join(folder, 'instance'));
      writeFileSync(join(folder, 'instance', 'lock'), 'not a lock any more'.repeat(100));
    },
  ],
])('%s one copy starts, and a second one only calls it', async (_when, prepare) => {
  const folder = mkdtempSync(join(tmpdir(), 'instance-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  prepare(folder);
  const called = vi.fn();
  const say = vi.spyOn(console, 'log').mockImplementation(() => {});
  onTestFinished(() => say.mockRestore());
  const first = claimSingleInstance(folder, called);
  expect(first).toBeDefined();
  say.mockClear();
  expect(claimSingleInstance(folder, () => {})).toBeUndefined();
  expect(say).toHaveBeenCalledExactlyOnceWith('Orvane is already open, perhaps behind another window.');
  await expect.poll(() => called.mock.calls.length).toBe(1);
  first?.leave();
});

test('where no lock can be kept, the program starts all the same', () => {
  for (const way of ['log', 'error'] as const) {
    const said = vi.spyOn(console, way).mockImplementation(() => {});
    onTestFinished(() => said.mockRestore());
  }
  expect(claimSingleInstance(process.execPath, () => {})).toBeDefined();
});
