import type { GradeProfile } from '../year/classes';

/*
 * A timer does not count ticks. It stores when it was started, and everything is computed from that and the current time. So
 * it is right even if the screen is drawn late, twice or not at all. Times are in milliseconds since 1970, as from
 * `Date.now()`.
 */

export interface TimerState {
  readonly mode: 'countdown' | 'stopwatch';
  /** The length of a countdown. 0 for a stopwatch. */
  readonly durationSeconds: number;
  /** Null while the timer is not running. */
  readonly startedAt: number | null;
  /** How long the timer had run at the last pause. */
  readonly accumulatedMs: number;
  readonly running: boolean;
  readonly label: string | null;
}

const IDLE = { startedAt: null, accumulatedMs: 0, running: false } as const;

export const newTimer = (durationSeconds: number, label: string | null = null): TimerState => ({
  mode: 'countdown',
  durationSeconds,
  label,
  ...IDLE,
});

export const newStopwatch = (label: string | null = null): TimerState => ({
  mode: 'stopwatch',
  durationSeconds: 0,
  label,
  ...IDLE,
});

export function start(timer: TimerState, now: number): TimerState {
  return timer.running ? timer : { ...timer, running: true, startedAt: now };
}

export function pause(timer: TimerState, now: number): TimerState {
  return timer.running ? { ...timer, ...IDLE, accumulatedMs: elapsedMs(timer, now) } : timer;
}

export const reset = (timer: TimerState): TimerState => ({ ...timer, ...IDLE });

/** If the computer's clock is set back to before the start, the time since then counts as 0, not as negative. */
export function elapsedMs({ startedAt, accumulatedMs }: TimerState, now: number): number {
  return accumulatedMs + (startedAt === null ? 0 : Math.max(0, now - startedAt));
}

export function remainingMs(timer: TimerState, now: number): number {
  return Math.max(0, timer.durationSeconds * 1000 - elapsedMs(timer, now));
}

/** A finished countdown keeps running until somebody stops it. */
export function isFinished(timer: TimerState, now: number): boolean {
  return timer.mode === 'countdown' && remainingMs(timer, now) === 0;
}

/** Goes from 1 down to 0. For a stopwatch, this is always 0. */
export function fractionRemaining(timer: TimerState, now: number): number {
  return timer.durationSeconds > 0 ? remainingMs(timer, now) / (timer.durationSeconds * 1000) : 0;
}

/**
 * Returns "4:07" or "1:05:09", for example. Rounds up, so that a countdown starts with its full length and shows 0:00 only
 * at its end.
 */
export function formatClock(ms: number): string {
  const whole = Math.ceil(Math.max(0, ms) / 1000);
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const seconds = twoDigits(whole % 60);
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}

const twoDigits = (figure: number) => String(figure).padStart(2, '0');

/** Computes everything that a timer shows at the time `now`. */
export function readingOf(timer: TimerState, now: number) {
  const elapsed = elapsedMs(timer, now);
  const remaining = remainingMs(timer, now);
  return {
    elapsed,
    remaining,
    fraction: fractionRemaining(timer, now),
    finished: isFinished(timer, now),
    clock: formatClock(timer.mode === 'stopwatch' ? elapsed : remaining),
  };
}

type Face = 'done' | 'nearly' | 'half' | 'plenty';

/** Returns one of four steps that show how much time is left, for children who cannot read a clock. */
export function faceFor(fraction: number): Face {
  if (fraction <= 0) return 'done';
  if (fraction <= 0.25) return 'nearly';
  return fraction <= 0.6 ? 'half' : 'plenty';
}

/**
 * These repeat one dot, because the program's font has no characters with two or three dots. Those of other fonts are square
 * and out of line.
 */
export const FACE_SIGNS: Record<Face, string> = { done: '☺', nearly: '·', half: '··', plenty: '···' };

/** The youngest children get a disc. Their classes are those with marks instead of grades. */
export const visualFor = (profile: GradeProfile): 'disc' | 'digits' =>
  profile === 'mark-scale' ? 'disc' : 'digits';
