import { join } from 'node:path';
import { setImmediate, setTimeout } from 'node:timers/promises';
import { type Page, startPaperBrowser, startWallBrowser, startWindowBrowser } from './browser/pages';
import { inOrder } from './browser/placement';
import type { Switches } from './browser/process';
import type { RequestRules } from './browser/requests';
import type { ShowDialog } from './desktop/own-dialogs';
import type { IdleReport } from './desktop/power';
import { signal } from './signal';
import type { Display, PageCall, Printers, Window, WindowOptions } from './types';
import { createWindow, type HostWindow } from './window';

interface WindowsNeeds {
  switches: Switches;
  profileFolder(): string;
  rules: RequestRules;
  printers(): Printers;
  onIdleReport(report: IdleReport): void;
  /** Returns the content of `dialog.js` or `dialog.css`, the built files of our own dialogs. */
  dialogFile(name: string): string;
}

const LAST_WORDS_MS = 5000;

/** Manages all windows of the program, and the browsers that draw them. */
export function keepWindows(needs: WindowsNeeds) {
  const screen = onDemand(() => startWindowBrowser(needs.profileFolder(), needs.switches));
  const { WAYLAND_DISPLAY, DISPLAY, SWAYSOCK } = process.env;
  const wall =
    WAYLAND_DISPLAY && DISPLAY
      ? onDemand(() => startWallBrowser(join(needs.profileFolder(), 'Wall'), needs.switches))
      : screen;
  // The browser for documents has no visible windows. It starts with the first print and then keeps running.
  const paper = onDemand(() => startPaperBrowser(join(needs.profileFolder(), 'Paper'), needs.switches));

  const open = new Set<HostWindow>();
  const allClosed = signal();
  const displaysChanged = signal();
  const calls = new Set<Promise<unknown>>();
  let answerCall = (_call: PageCall): Promise<unknown> =>
    Promise.reject(new Error('Not ready for calls yet.'));

  async function openPage({ kind, fills, ...size }: WindowOptions): Promise<Page> {
    const display = fills && (await fills);
    if (display) return wall.start().openWall(display.bounds);
    return (kind === 'print' ? paper : screen).start().openPage(size);
  }

  function openWindow(options: WindowOptions): Window {
    const window = createWindow(options, {
      ...needs,
      onDisplaysChange: displaysChanged.emit,
      page: openPage(options),
      async answer(channel, payload) {
        // `setImmediate` lets each answer leave before the next call is handled, which can take long.
        const answer = setImmediate().then(() =>
          answerCall({ from: options.kind, window, channel, payload }),
        );
        calls.add(answer);
        return answer.finally(() => calls.delete(answer));
      },
    });
    open.add(window);
    window.onClosed(() => {
      open.delete(window);
      // The program ends when its last window closes. A window that never opened does not count: its caller gets an error,
      // and still has to report it.
      if (open.size === 0 && window.wasOpen()) allClosed.emit();
    });
    return window;
  }

  const mainPage = () => [...open].find((window) => window.kind === 'main' && window.hasPage());
  const dialogScript = (style: string) =>
    `const style = ${JSON.stringify(style)};\n${needs.dialogFile('dialog.js')}`;

  const showOverPage: ShowDialog = async (answer, unwanted) => {
    const main = mainPage();
    if (!main) throw new Error('There is no page to lay a dialog over.');
    return main.runOver(dialogScript(needs.dialogFile('dialog.css')), answer, unwanted);
  };

  const showDialog: ShowDialog = async (answer, unwanted) => {
    if (mainPage()) return showOverPage(answer, unwanted);

    const style = needs.dialogFile('dialog.css');
    const size = { width: 800, height: 600 };
    const window = createWindow(
      { kind: 'main', ...size, bridge: '' },
      {
        ...needs,
        onDisplaysChange: () => {},
        page: screen.start().openPage(size),
        answer: () => undefined,
      },
    );
    const page = `<!doctype html><html lang="en"><meta charset="utf-8"><title>Orvane</title><style>${style}</style>`;
    try {
      await window.load(`data:text/html,${encodeURIComponent(page)}`);
      return await window.runOver(dialogScript(style), answer, unwanted);
    } finally {
      window.destroy();
    }
  };

  return {
    openWindow,
    showDialog,
    showOverPage,
    windows: () => [...open],
    onAllClosed: allClosed.on,
    answerCalls(answer: typeof answerCall) {
      answerCall = answer;
    },
    /** Starts the browser early: the first window appears while the program still opens its database. */
    start: () => void screen.start(),

    onDisplaysChange: displaysChanged.on,
    async displays(): Promise<Display[]> {
      // Without an X server, Wayland puts a window that fills a display on the teacher's own display. On sway that happens
      // even with an X server. So there are no displays to choose from.
      if (WAYLAND_DISPLAY && (!DISPLAY || SWAYSOCK)) return [];
      // If the X server refuses the connection, there are no displays to choose from either.
      const [screens, hers] = await Promise.all([
        wall
          .start()
          .screens()
          .catch(() => []),
        mainPage()
          ?.display()
          .catch(() => undefined),
      ]);
      const own = hers && inOrder(screens)[hers.place];
      return screens.map((one) => ({
        id: one.id,
        primary: one.isPrimary,
        internal: one.isInternal || one === own,
        bounds: { x: one.left, y: one.top, width: one.width, height: one.height },
      }));
    },

    /** Closes all browsers. Then waits for the calls that pages made while they closed, for example to save something. */
    async close(): Promise<void> {
      await Promise.all([screen.close(), wall.close(), paper.close()]);
      await Promise.race([Promise.allSettled(calls), setTimeout(LAST_WORDS_MS)]);
    },
  };
}

function onDemand<B extends { ended: Promise<void>; close(): Promise<void> }>(start: () => B) {
  let browser: B | undefined;
  return {
    start(): B {
      if (browser) return browser;
      const started = start();
      browser = started;
      void started.ended.then(() => {
        if (browser === started) browser = undefined;
      });
      return started;
    },
    close: async () => browser?.close(),
  };
}
