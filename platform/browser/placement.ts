import type { Protocol } from 'devtools-protocol';
import type { Bounds } from '../types';
import type { Page } from './pages';

type Change = (
  state: Protocol.Browser.WindowState | undefined,
  set: (bounds: Protocol.Browser.Bounds) => Promise<unknown>,
) => Promise<unknown> | undefined;

/** Where a window is and how large. Changes happen one after the other, since each builds on the last. */
export function placementOf(opened: Promise<Page>) {
  let settled: Promise<unknown> = Promise.resolve();

  function arrange(change: Change): void {
    settled = settled
      .then(async () => {
        const { browser, targetId } = await opened;
        const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId });
        await change(bounds.windowState, (wanted) =>
          browser.send('Browser.setWindowBounds', { windowId, bounds: wanted }),
        );
      })
      // A window that has gone is nowhere.
      .catch(() => undefined);
  }

  return {
    restore: () =>
      arrange((state, set) => (state === 'minimized' ? set({ windowState: 'normal' }) : undefined)),
    setBounds: ({ x: left, y: top, width, height }: Bounds) =>
      arrange(async (state, set) => {
        if (state !== 'normal') await set({ windowState: 'normal' });
        await set({ left, top, width, height });
      }),
    setSize: (width: number, height: number) =>
      arrange((state, set) => (state === 'normal' ? set({ width, height }) : undefined)),
    setFullScreen: (on: boolean) => arrange((_, set) => set({ windowState: on ? 'fullscreen' : 'normal' })),
  };
}
