import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { Page } from './pages';

interface Standing {
  now: Protocol.Browser.Bounds;
  page: Page;
  set(bounds: Protocol.Browser.Bounds): Promise<unknown>;
}

/** The height of a title bar. The desktop adds it to the height that a window asks for. */
const TITLE_BAR = 40;
const PICTURE_PATIENCE_MS = 3000;
const FIRST_LOOK_MS = 250;
const LAST_LOOK_MS = 16_000;

/** Changes the size and state of a window. The changes run one after the other, since each depends on the last. */
export function placementOf(opened: Promise<Page>) {
  let settled: Promise<unknown> = Promise.resolve();

  async function look(): Promise<Standing> {
    const page = await opened;
    const { browser, targetId } = page;
    const { windowId, bounds: now } = await browser.send('Browser.getWindowForTarget', { targetId });
    return { now, page, set: (bounds) => browser.send('Browser.setWindowBounds', { windowId, bounds }) };
  }

  function arrange(change: (standing: Standing) => Promise<unknown> | undefined): void {
    settled = settled
      .then(look)
      .then(change)
      // Fails if the window has closed.
      .catch(() => undefined);
  }

  /** Maximizes a window that is too large for its display. */
  function fitDisplay(): void {
    arrange(async ({ now: { width = 0, height = 0 }, page }) => {
      const { display } = await displayOf(page);
      if (!display) return;
      const { availLeft: left, availTop: top, availWidth, availHeight } = display;
      if (width <= availWidth && height + TITLE_BAR <= availHeight) return;
      // A busy desktop can miss the request to maximize a new window. So this repeats it, each time after twice the pause.
      for (let wait = FIRST_LOOK_MS; wait <= LAST_LOOK_MS; wait *= 2) {
        const { now, set } = await look();
        if (now.windowState !== 'normal') return;
        // The browser can maximize only its first window. The others at least get the size of the display.
        await set({ left, top, width: availWidth, height: availHeight });
        await set({ windowState: 'maximized' });
        await pause(wait);
      }
    });
  }

  return {
    fitDisplay,
    restore: () =>
      arrange(({ now, set }) =>
        now.windowState === 'minimized' ? set({ windowState: 'normal' }) : undefined,
      ),
    setSize(width: number, height: number): void {
      arrange(({ now, set }) => (now.windowState === 'normal' ? set({ width, height }) : undefined));
      fitDisplay();
    },
  };
}

type Screens = Protocol.Emulation.ScreenInfo[];

/** Sorts displays from left to right. Two browsers can measure them differently, but find the same order. */
export const inOrder = (screens: Screens): Screens =>
  [...screens].sort((one, other) => one.left - other.left || one.top - other.top);

/** Returns the display that a page is on, and its index in the order of `inOrder`. */
export async function displayOf(page: Page) {
  const { screenInfos } = await page.send('Emulation.getScreenInfos');
  const displays = inOrder(screenInfos);
  let place = 0;
  if (displays.length > 1) {
    // On Wayland a page notices only when it is drawn that its window has moved. The screenshot makes the browser draw it. A
    // minimized window is never drawn, so there is a time limit.
    const picture = page.send('Page.captureScreenshot', { format: 'jpeg', quality: 0 });
    await Promise.race([picture.catch(() => undefined), pause(PICTURE_PATIENCE_MS)]);
    const expression = '[screen.availLeft, screen.availTop].join()';
    const { result } = await page.send('Runtime.evaluate', { expression });
    place = displays.findIndex(({ availLeft, availTop }) => `${availLeft},${availTop}` === result.value);
  }
  return { place, display: displays[place] };
}
