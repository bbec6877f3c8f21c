import type { Protocol } from 'devtools-protocol';
import { expect, test } from 'vitest';
import type { Page } from './pages';
import { placementOf } from './placement';

test('a window too high for its display fills it, also when the desktop misses the first request', async () => {
  let bounds: Protocol.Browser.Bounds = { width: 1280, height: 860, windowState: 'normal' };
  let requests = 0;
  const display = { left: 0, top: 0, availLeft: 0, availTop: 0, availWidth: 1366, availHeight: 768 };
  const browser = {
    async send(command: string, change: { bounds: Protocol.Browser.Bounds }) {
      if (command === 'Browser.getWindowForTarget') return { windowId: 1, bounds };
      if (change.bounds.windowState) requests += 1;
      if (!change.bounds.windowState || requests > 1) bounds = { ...bounds, ...change.bounds };
    },
  };
  const page = { browser, send: async () => ({ screenInfos: [display] }) };
  placementOf(Promise.resolve(page as unknown as Page)).setSize(1280, 860);
  await expect.poll(() => bounds.windowState).toBe('maximized');
});
