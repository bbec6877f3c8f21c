import { join } from 'node:path';
import { type Browser, startPaperBrowser, startWindowBrowser } from './browser/pages';
import type { Switches } from './browser/process';
import type { RequestRules } from './browser/requests';
import type { OpenDialogWindow } from './desktop/own-dialogs';
import type { IdleReport } from './desktop/power';
import { signal } from './signal';
import type { Display, PageCall, Printers, Window, WindowOptions } from './types';
import { createWindow } from './window';

export interface WindowsNeeds {
  switches: Switches;
  profile(): string;
  rules: RequestRules;
  printers(): Printers;
  onIdleReport(report: IdleReport): void;
  /** The built script of our own dialogs. */
  dialogScript(): string;
}

type Answer = (call: PageCall) => Promise<unknown>;

/** Every window of the program, and the two browsers that draw them. */
export function keepWindows(needs: WindowsNeeds) {
  const open = new Set<Window>();
  const running = new Set<Promise<unknown>>();
  const allClosed = signal();
  let answer: Answer = () => Promise.reject(new Error('Nobody answers calls yet.'));

  const screen = browserOnDemand(() => startWindowBrowser(needs.profile(), needs.switches));
  // Documents are drawn where nobody sees them; started at the first print, and kept.
  const paper = browserOnDemand(() => startPaperBrowser(join(needs.profile(), 'Paper'), needs.switches));

  function openWindow(options: WindowOptions): Window {
    const browser = options.kind === 'print' ? paper : screen;
    const window = createWindow(options, {
      page: browser().then((started) => started.openPage()),
      rules: needs.rules,
      printers: needs.printers,
      onIdleReport: needs.onIdleReport,
      answer(channel, payload) {
        const answered = answer({ from: options.kind, window, channel, payload });
        running.add(answered);
        const done = () => running.delete(answered);
        answered.then(done, done);
        return answered;
      },
    });
    open.add(window);
    window.onClosed(() => {
      open.delete(window);
      if (open.size === 0) allClosed.emit();
    });
    return window;
  }
  return {};
}
