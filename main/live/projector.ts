import { PRESENTATION_EVENTS } from '#shared/live/kinds';
import { BLANK_FRAME, type PresentationFrame, presentationSafe } from '#shared/live/surfaces';
import type { Display, Window } from '../../platform/types';

interface PresentationDeps {
  /** Creates an empty window. It fills the display or, if there is none, is a normal window. */
  createWindow(display: Promise<Display | undefined>): Window;
  loadRoute(window: Window): Promise<void>;
  displays(): Promise<Display[]>;
  focusMainWindow(): void;
  /** Called when the window was closed without a call of `close`, for example by the teacher. */
  onClosedByHand(): void;
}

/** Owns the projector's window. Nothing else sends anything to it. */
export class PresentationController {
  readonly #deps: PresentationDeps;
  #win: Window | undefined;
  #opening = Promise.resolve();
  /** The displays at the last call of `#findDisplay`, as text that can be compared. */
  #displays = '';
  /** Kept when the window closes, so that the projector shows the same again when it is reopened. */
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

  /**
   * A second call while the page is still loading opens no second window. It succeeds or fails together with the first call.
   */
  open(): Promise<void> {
    if (!this.isOpen()) this.#opening = this.#putUp();
    return this.#opening;
  }

  /**
   * When a projector is unplugged, the desktop moves its window behind the teacher's, and leaves it there when the projector
   * is back. So this replaces the window with a new one on the projector.
   */
  async displaysChanged(): Promise<void> {
    await this.#opening.catch(() => undefined);
    const [old, before] = [this.#win, this.#displays];
    if (!old) return;
    const display = await this.#findDisplay();
    // The event can come twice for one cable, and it also comes when only a window has moved.
    if (!display || this.#displays === before || this.#win !== old) return;
    // The old window is closed last: the program would end if it had no window left.
    this.#opening = this.#putUp().finally(() => old.destroy());
    await this.#opening;
  }

  close(): void {
    const window = this.#win;
    this.#win = undefined;
    if (window && !window.isDestroyed()) window.destroy();
  }

  /** If the frame is refused, throws, and the projector keeps its picture. */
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
      // The new window has taken the keyboard focus, so the teacher's window gets it back. But not on a single display:
      // there, the teacher's window would hide the projector's.
      if (await display) this.#deps.focusMainWindow();
      this.send(this.#lastFrame);
    } catch (error) {
      // The window was closed before its page had loaded. That is no failure.
      if (window.isDestroyed()) return;
      // If this window stayed, the projector would count as open, but show nothing.
      window.destroy();
      throw error;
    }
  }
}

/** Finds a display that is neither the main one nor the teacher's own. */
export function externalDisplay(displays: readonly Display[]): Display | undefined {
  return displays.find(({ primary, internal }) => !primary && !internal);
}
