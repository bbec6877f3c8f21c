import { PRESENTATION_EVENTS } from '#shared/live/kinds';
import { BLANK_FRAME, type PresentationFrame, presentationSafe } from '#shared/live/surfaces';
import type { Display, Window } from '../../platform/types';

export interface PresentationDeps {
  /** A new window that shows nothing yet. */
  createWindow(): Window;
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
    if (!this.isOpen()) this.#opening = this.#putUp(this.#deps.createWindow());
    return this.#opening;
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

  async #putUp(window: Window): Promise<void> {
    this.#win = window;
    window.onClosed(() => {
      if (!this.ownsWindow(window)) return;
      this.#win = undefined;
      this.#deps.onClosedByHand();
    });
    try {
      await this.#deps.loadRoute(window);
      const display = externalDisplay(await this.#deps.displays());
      if (display) {
        // Full screen takes the display that the window is on at that moment.
        window.setBounds(display.bounds);
        await window.setFullScreen(true);
      }
      window.show();
      // A new window takes the keyboard, and Escape would no longer cover the teacher's screen.
      if (display) this.#deps.focusMainWindow();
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

/** Neither the teacher's main display nor a laptop's own panel. */
export function externalDisplay(displays: readonly Display[]): Display | undefined {
  return displays.find(({ primary, internal }) => !primary && !internal);
}
