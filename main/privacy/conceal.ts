/** Whether the privacy cover appears by itself, and after how much idle time. */
export interface ConcealSettings {
  enabled: boolean;
  idleSeconds: number;
}

export const DEFAULT_IDLE_SECONDS = 600;
export const DEFAULT_CONCEAL_SETTINGS: ConcealSettings = { enabled: true, idleSeconds: DEFAULT_IDLE_SECONDS };

/** Waking up and unlocking also show the cover, because anybody can see the screen of a computer that wakes up. */
export const CONCEALING_EVENTS = ['lock-screen', 'suspend', 'resume', 'unlock-screen', 'shutdown'] as const;
export type ConcealingEvent = (typeof CONCEALING_EVENTS)[number];
type ConcealReason = ConcealingEvent | 'keypress' | 'idle' | 'manual';

const POLL_MS = 5000;

export interface ConcealDeps<Timer = unknown> {
  getIdleSeconds(): number;
  /** Tells the windows whether the cover is up. */
  broadcast(concealed: boolean): void;
  onSystemEvent(event: ConcealingEvent, listener: () => void): void;
  setInterval(action: () => void, ms: number): Timer;
  clearInterval(timer: Timer): void;
}

/** Controls the privacy cover over the teacher's windows. Many events show it, but only the teacher removes it. */
export class ConcealController<Timer = unknown> {
  #reason: ConcealReason | undefined;
  #settings: ConcealSettings;
  #poll: { timer: Timer } | undefined;

  constructor(
    private readonly deps: ConcealDeps<Timer>,
    settings: ConcealSettings = DEFAULT_CONCEAL_SETTINGS,
  ) {
    this.#settings = { ...settings };
    for (const event of CONCEALING_EVENTS) deps.onSystemEvent(event, () => this.conceal(event));
  }

  get isConcealed(): boolean {
    return this.#reason !== undefined;
  }

  get concealReason(): ConcealReason | undefined {
    return this.#reason;
  }

  conceal(reason: ConcealReason = 'manual'): void {
    if (this.isConcealed || (reason === 'idle' && !this.#settings.enabled)) return;
    this.#reason = reason;
    this.deps.broadcast(true);
  }

  reveal(): void {
    if (!this.isConcealed) return;
    this.#reason = undefined;
    this.deps.broadcast(false);
  }

  start(pollMs = POLL_MS): void {
    this.stop();
    if (this.#settings.enabled) {
      this.#poll = { timer: this.deps.setInterval(() => this.checkIdle(), pollMs) };
    }
  }

  stop(): void {
    if (this.#poll) this.deps.clearInterval(this.#poll.timer);
    this.#poll = undefined;
  }

  checkIdle(): void {
    if (
      this.#settings.enabled &&
      !this.isConcealed &&
      this.deps.getIdleSeconds() >= this.#settings.idleSeconds
    ) {
      this.conceal('idle');
    }
  }

  updateSettings(changes: Partial<ConcealSettings>): void {
    this.#settings = { ...this.#settings, ...changes };
    if (!this.#settings.enabled) this.stop();
    else if (!this.#poll) this.start();
  }

  getSettings(): ConcealSettings {
    return { ...this.#settings };
  }
}
