import { createContext, type ReactNode, useContext, useEffect, useMemo, useRef, useState } from 'react';
import { newStopwatch, newTimer, pause, readingOf, reset, start, type TimerState } from '#shared/live/timer';
import { playChime } from './chime';

/** The one timer of the main window, as it was at its last tick, and what can be done with it. */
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
}

const FIVE_MINUTES = newTimer(300);
const TICK_MS = 250;

export function useTimer(): TimerHandle {
  const [state, setState] = useState(FIVE_MINUTES);
  const [now, setNow] = useState(Date.now);
  const { startedAt } = state;

  useEffect(() => {
    if (startedAt === null) return;
    const ticking = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(ticking);
  }, [startedAt]);

  const handle = useMemo(() => {
    const change = (next: (timer: TimerState, clock: number) => TimerState) => {
      const clock = Date.now();
      setNow(clock);
      setState((timer) => next(timer, clock));
    };
    return {
      ...readingOf(state, now),
      state,
      active: state.running || state.accumulatedMs > 0,
      startTimer: (seconds: number, label?: string) =>
        change((_, clock) => start(newTimer(seconds, label), clock)),
      startStopwatch: (label?: string) => change((_, clock) => start(newStopwatch(label), clock)),
      toggle: () => change((timer, clock) => (timer.running ? pause : start)(timer, clock)),
      resetTimer: () => change(reset),
    };
  }, [state, now]);

  // Once a run, even when the clock of the computer is put back meanwhile.
  const chimedFor = useRef<number | null>(null);
  useEffect(() => {
    if (!handle.finished || startedAt === null || startedAt === chimedFor.current) return;
    chimedFor.current = startedAt;
    playChime();
  }, [handle.finished, startedAt]);

  return handle;
}

const TimerContext = createContext<TimerHandle | null>(null);

/** Keeps the timer while screens come and go. Its ticks draw anew only who asks for it with `useClassroomTimer`. */
export function ClassroomTimer({ children }: { children: ReactNode }) {
  return <TimerContext value={useTimer()}>{children}</TimerContext>;
}

export function useClassroomTimer(): TimerHandle {
  const timer = useContext(TimerContext);
  if (!timer) throw new Error('There is no timer around this.');
  return timer;
}
