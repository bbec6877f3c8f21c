import { useSyncExternalStore } from 'react';
import { newStopwatch, newTimer, pause, readingOf, reset, start, type TimerState } from '#shared/live/timer';
import { playChime } from './chime';

/*
 * The main window has only one timer. It runs as long as the page is open, on every screen and also under the privacy cover.
 * Its ticks render only the components that use it.
 */

/** The timer at its last tick, and the functions that control it. */
export interface TimerHandle extends ReturnType<typeof readingOf> {
  state: TimerState;
  /** Whether the timer is running, or paused after it has run. */
  active: boolean;
  /** Starts a new timer, which replaces the one before. */
  startTimer: (seconds: number, label?: string) => void;
  startStopwatch: (label?: string) => void;
  /** Pauses the timer, or continues it. */
  toggle: () => void;
  resetTimer: () => void;
  /** Replaces the timer with a new one of five minutes, as when the program starts. */
  clear: () => void;
}

const TICK_MS = 250;
const USUAL_SECONDS = 300;
const operations = {
  startTimer: (seconds: number, label?: string) => change(newTimer(seconds, label), start),
  startStopwatch: (label?: string) => change(newStopwatch(label), start),
  toggle: () => change(handle.state, handle.state.running ? pause : start),
  resetTimer: () => change(handle.state, reset),
  clear: () => change(newTimer(USUAL_SECONDS), reset),
};

let handle = handleOf(newTimer(USUAL_SECONDS));
let ticking: ReturnType<typeof setInterval> | undefined;
let chimedFor: number | null = null;
const watching = new Set<() => void>();

export const useTimer = (): TimerHandle => useSyncExternalStore(watch, () => handle);

function watch(drawAnew: () => void) {
  watching.add(drawAnew);
  return () => watching.delete(drawAnew);
}

function handleOf(state: TimerState): TimerHandle {
  const active = state.running || state.accumulatedMs > 0;
  return { ...readingOf(state, Date.now()), ...operations, state, active };
}

function change(timer: TimerState, step: (timer: TimerState, now: number) => TimerState): void {
  const state = step(timer, Date.now());
  clearInterval(ticking);
  if (state.running) ticking = setInterval(() => show(state), TICK_MS);
  show(state);
}

function show(state: TimerState): void {
  handle = handleOf(state);
  // Chimes only once per run, even if the computer's clock is set back meanwhile.
  if (handle.finished && state.running && state.startedAt !== chimedFor) {
    chimedFor = state.startedAt;
    playChime();
  }
  for (const drawAnew of watching) drawAnew();
}
