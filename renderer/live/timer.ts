import { useSyncExternalStore } from 'react';
import { newStopwatch, newTimer, pause, readingOf, reset, start, type TimerState } from '#shared/live/timer';
import { playChime } from './chime';

/*
 * The main window has one timer. It lives as long as the page, whatever screen is shown and whether or not that is
 * covered, and its ticks draw anew only who asks for it.
 */

/** The timer as it was at its last tick, and what can be done with it. */
export interface TimerHandle extends ReturnType<typeof readingOf> {
  state: TimerState;
  /** It runs, or has time on it. */
  active: boolean;
  /** In place of whatever was there. */
  startTimer: (seconds: number, label?: string) => void;
  startStopwatch: (label?: string) => void;
  /** Pauses it, or lets it go on. */
  toggle: () => void;
  resetTimer: () => void;
  /** Back to the timer that the program starts with. */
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
  // Once a run, even when the clock of the computer is put back meanwhile.
  if (handle.finished && state.running && state.startedAt !== chimedFor) {
    chimedFor = state.startedAt;
    playChime();
  }
  for (const drawAnew of watching) drawAnew();
}
