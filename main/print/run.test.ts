import { expect, it } from 'vitest';
import { registry } from './catalogue';
import { PrintEngine } from './engine';
import { startRun } from './run';
import { type StandInWindow, standInWindow } from './testing/window';

it('opens the next pages while this one is drawn, and leaves none open when it ends early', async () => {
  const windows: StandInWindow[] = [];
  const engine = new PrintEngine({
    registry,
    createHiddenWindow() {
      const window = standInWindow();
      windows.push(window);
      return window;
    },
    rendererDir: '/pages',
    navigationPolicy: { pagesFolder: '/pages' },
  });
  const run = startRun(engine, ['group-print', 'job-board', 'job-board']);
  const sending = run.send({ templateId: 'group-print' }, { kind: 'preview' });
  expect(windows).toHaveLength(3);
  await sending;
  run.end();
  await expect.poll(() => windows.map(({ fate }) => fate)).toEqual(windows.map(() => ['destroyed']));
  expect(windows.map(({ sent }) => sent.length)).toEqual([1, 0, 0]);
});
