import type { Protocol } from 'devtools-protocol';
import type { Page } from './pages';

type Change = (
  now: Protocol.Browser.Bounds,
  set: (bounds: Protocol.Browser.Bounds) => Promise<unknown>,
  page: Page,
) => Promise<unknown> | undefined;

/** The desktop puts its title bar on top of what it is told. */
const TITLE_BAR = 40;

/** Where a window is and how large. Changes happen one after the other, since each builds on the last. */
export function placementOf(opened: Promise<Page>) {
  let settled: Promise<unknown> = Promise.resolve();

  function arrange(change: Change): void {
    settled = settled
      .then(async () => {
        const page = await opened;
        const { browser, targetId } = page;
        const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId });
        const set = (wanted: Protocol.Browser.Bounds) =>
          browser.send('Browser.setWindowBounds', { windowId, bounds: wanted });
        await change(bounds, set, page);
      })
      // A window that has gone is nowhere.
      .catch(() => undefined);
  }

  return {
    restore: () =>
      arrange((now, set) => (now.windowState === 'minimized' ? set({ windowState: 'normal' }) : undefined)),
    /** Where the display is too small for that, the window fills it. */
    setSize: (width: number, height: number) =>
      arrange(async (now, set, page) => {
        if (now.windowState !== 'normal') return;
        const { screenInfos } = await page.send('Emulation.getScreenInfos');
        const display = screenInfos.find((screen) => isOn(screen, now)) ?? screenInfos[0];
        if (!display) return;
        const { availLeft: left, availTop: top, availWidth, availHeight } = display;
        if (width <= availWidth && height + TITLE_BAR <= availHeight) return set({ width, height });
        // The browser maximizes its first window only.
        await set({ left, top, width: availWidth, height: availHeight });
        await set({ windowState: 'maximized' });
      }),
  };
}

function isOn(
  screen: Protocol.Emulation.ScreenInfo,
  { left = 0, top = 0 }: Protocol.Browser.Bounds,
): boolean {
  const [x, y] = [left - screen.left, top - screen.top];
  return x >= 0 && y >= 0 && x < screen.width && y < screen.height;
}
