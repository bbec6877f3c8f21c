/*
 * Tests the timer with made-up times, which is possible because starting, pausing and reading take
 * the current time as an argument. No test has to wait or replace the clock.
 */
import { describe, expect, it } from 'vitest';
import {
  faceFor,
  formatClock,
  newStopwatch,
  newTimer,
  pause,
  readingOf,
  reset,
  start,
  type TimerState,
} from './timer';

// Milliseconds are rounded up before they are split: 3,599,001 ms become 3600 seconds, hence
// 1:00:00 and not 60:00.
it.each([
  [-5, '0:00'],
  [1, '0:01'],
  [1001, '0:02'],
  [59_001, '1:00'],
  [3_599_001, '1:00:00'],
  [3_909_000, '1:05:09'],
])('%i ms read %s', (ms, clock) => {
  expect(formatClock(ms)).toBe(clock);
});

it.each([
  [-1, 'done'],
  [0, 'done'],
  [0.25, 'nearly'],
  [0.2501, 'half'],
  [0.6, 'half'],
  [0.61, 'plenty'],
])('with %d of it left the face says %s', (fraction, face) => {
  expect(faceFor(fraction)).toBe(face);
});

describe('a countdown of five minutes, begun at second 1', () => {
  const fresh = newTimer(300, 'Clean-up');
  const running = start(fresh, 1000);
  const paused = pause(running, 61_000);
  const resumed = start(paused, 500_000);
  // Each case has a title, a timer, the time of reading and the seconds that should have run by
  // then. The resumed timer has 60 s from before the pause and 30 s since 500,000, which makes 90.
  const cases: [string, TimerState, number, number][] = [
    ['has not begun', fresh, 9000, 0],
    ['runs', running, 61_000, 60],
    ['keeps what it ran through a pause', paused, 500_000, 60],
    ['goes on from there', resumed, 530_000, 90],
    ['stands still when the clock of the computer is put back', resumed, 1000, 60],
    ['runs on when it is over', running, 401_000, 400],
    ['begins again after a reset', reset(resumed), 530_000, 0],
  ];
  it.each(cases)('%s', (_, timer, now, seconds) => {
    const left = Math.max(0, 300 - seconds);
    expect(readingOf(timer, now)).toMatchObject({
      ...{ elapsed: seconds * 1000, remaining: left * 1000, fraction: left / 300, finished: left === 0 },
    });
    expect(timer.label).toBe('Clean-up');
  });

  it('is not moved by a second press', () => {
    // `toBe` asks for the very same object. A second start that stored 2000 would lose the first
    // second.
    expect(start(running, 2000)).toBe(running);
    expect(pause(paused, 2000)).toBe(paused);
  });
});

it('a stopwatch has no end', () => {
  const timer = start(newStopwatch(), 0);
  // The clock shows the elapsed time, 65.001 s rounded up to 66. Nothing remains, yet the
  // stopwatch is not finished, because only a countdown can be.
  expect(readingOf(timer, 65_001)).toMatchObject({
    clock: '1:06',
    remaining: 0,
    fraction: 0,
    finished: false,
  });
});
