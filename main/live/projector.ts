import { PRESENTATION_EVENTS } from '#shared/live/kinds';
import { BLANK_FRAME, type PresentationFrame, presentationSafe } from '#shared/live/surfaces';
import type { Display, Window } from '../../platform/types';

interface PresentationDeps {
  /** A new window that shows nothing yet. It fills the display; without one it is a window like any other. */
  createWindow(display: Promise<Display | undefined>): Window;
  loadRoute(window: Window): Promise<void>;
  displays(): Promise<Display[]>;
  focusMainWindow(): void;
  /** The window went without being asked to. */
  onClosedByHand(): void;
}

/** Owns the projector's window, and is the only one who sends it anything. */
export class PresentationController {
  readonly #deps: PresentationDeps;
  #win: Window | undefined;
  #opening = Promise.resolve();
  /** Those that were there when a place was last looked for. */
  #displays = '';
  /** Outlives the window, so that the wall comes back with what it showed. */
  #lastFrame = BLANK_FRAME;

  constructor(deps: PresentationDeps) {
    this.#deps = deps;
  }

  isOpen(): boolean {
    return this.#win !== undefined && !this.#win.isDestroyed();
  }

  ownsWindow(window: Window): boolean {
    return window === this.#win;
  }

  current(): PresentationFrame {
    return this.#lastFrame;
  }

  /** Whoever asks while the page still loads gets no second window, and learns what became of the first. */
  open(): Promise<void> {
    if (!this.isOpen()) this.#opening = this.#putUp();
    return this.#opening;
  }

  /** When a projector goes, the desktop puts its wall behind the teacher's window, and leaves it there when it is back. */
  async displaysChanged(): Promise<void> {
    await this.#opening.catch(() => undefined);
    const [old, before] = [this.#win, this.#displays];
    if (!old) return;
    const display = await this.#findDisplay();
    // One cable can be reported twice, and a window that only moves is reported as well.
    if (!display || this.#displays === before || this.#win !== old) return;
    // The old one goes last: without any window the program would end.
    this.#opening = this.#putUp().finally(() => old.destroy());
    await this.#opening;
  }

  close(): void {
    const window = this.#win;
    this.#win = undefined;
    if (window && !window.isDestroyed()) window.destroy();
  }

  /** A frame that is refused leaves the wall as it is. */
  send(frame: PresentationFrame): void {
    this.#lastFrame = presentationSafe(frame.surface, frame, { strict: true }).payload;
    if (this.isOpen()) this.#win?.send(PRESENTATION_EVENTS.render, this.#lastFrame);
  }

  blank(): void {
    this.send(BLANK_FRAME);
  }

  async #findDisplay(): Promise<Display | undefined> {
    const displays = await this.#deps.displays();
    this.#displays = JSON.stringify(displays.map(({ id, bounds }) => [id, bounds]));
    return externalDisplay(displays);
  }

  async #putUp(): Promise<void> {
    const display = this.#findDisplay();
    const window = this.#deps.createWindow(display);
    this.#win = window;
    window.onClosed(() => {
      if (!this.ownsWindow(window)) return;
      this.#win = undefined;
      this.#deps.onClosedByHand();
    });
    try {
      await this.#deps.loadRoute(window);
      window.show();
      // A new window takes the keyboard, and Escape would no longer cover the teacher's screen.
      if (await display) this.#deps.focusMainWindow();
      this.send(this.#lastFrame);
    } catch (error) {
      // Closed before it was up: that is no failure.
      if (window.isDestroyed()) return;
      // Left there, it would count as open with nothing on the wall.
      window.destroy();
      throw error;
    }
  }
}

/** Neither the main display nor one of the teacher's own. */
export function externalDisplay(displays: readonly Display[]): Display | undefined {
  return displays.find(({ primary, internal }) => !primary && !internal);
}
