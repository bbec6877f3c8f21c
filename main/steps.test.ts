import { closeSync, openSync } from 'node:fs';
import { expect, it } from 'vitest';
import { betweenCalls, breakOff, flush, type Steps, toEnd } from './steps';

it('fails with a file that cannot be flushed, however the work is done', async () => {
  // The system cannot flush this file.
  const file = openSync('/dev/null', 'w');
  expect(() => toEnd(flush(file))).toThrow('EINVAL');
  await expect(betweenCalls(flush(file), () => true)).rejects.toThrow('EINVAL');
  closeSync(file);
});

it('breaks off what cannot be closed any more, and goes on', () => {
  const file = openSync('/dev/null', 'w');
  const steps = (function* (): Steps<void> {
    try {
      yield;
    } finally {
      closeSync(file);
    }
  })();
  steps.next();
  closeSync(file);
  breakOff(steps);
  expect(steps.next().done).toBe(true);
});
