import type { GradeProfile } from '../year/classes';

/*
 * A timer counts no ticks: it knows when its run began, and every question is answered from that and the time now.
 * So a screen that draws late, twice or not at all makes it neither lose nor gain. Instants are epoch milliseconds.
 */

export interface TimerState {
  readonly mode: 'countdown' | 'stopwatch';
  /** Of a countdown. */
  readonly durationSeconds: number;
  /** Null while it does not run. */
  readonly startedAt: number | null;
  /** What it ran before the last pause. */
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

/** A computer's clock that was put back adds nothing. */
export function elapsedMs({ startedAt, accumulatedMs }: TimerState, now: number): number {
  return accumulatedMs + (startedAt === null ? 0 : Math.max(0, now - startedAt));
}

export function remainingMs(timer: TimerState, now: number): number {
  return Math.max(0, timer.durationSeconds * 1000 - elapsedMs(timer, now));
}

/** A countdown that is over runs on until somebody stops it. */
export function isFinished(timer: TimerState, now: number): boolean {
  return timer.mode === 'countdown' && remainingMs(timer, now) === 0;
}

/** From 1 down to 0, and 0 for a stopwatch. */
export function fractionRemaining(timer: TimerState, now: number): number {
  return timer.durationSeconds > 0 ? remainingMs(timer, now) / (timer.durationSeconds * 1000) : 0;
}

/** "4:07", or "1:05:09". Rounded up, so that a countdown starts at its full length and reads 0:00 only when it is over. */
export function formatClock(ms: number): string {
  const whole = Math.ceil(Math.max(0, ms) / 1000);
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const seconds = twoDigits(whole % 60);
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}

const twoDigits = (figure: number) => String(figure).padStart(2, '0');

/** All that a timer shows at one moment. */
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

/** How much is left, for children who do not read a clock. */
export function faceFor(fraction: number): Face {
  if (fraction <= 0) return 'done';
  if (fraction <= 0.25) return 'nearly';
  return fraction <= 0.6 ? 'half' : 'plenty';
}

/** One dot repeated: our font has no signs for two and three, and another font's are square and sit askew. */
export const FACE_SIGNS: Record<Face, string> = { done: '☺', nearly: '·', half: '··', plenty: '···' };

/** Classes that are given marks in place of grades are the youngest. */
export const visualFor = (profile: GradeProfile): 'disc' | 'digits' =>
  profile === 'mark-scale' ? 'disc' : 'digits';
