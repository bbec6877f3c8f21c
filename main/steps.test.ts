import { closeSync, openSync } from 'node:fs';
import { expect, it } from 'vitest';
import { betweenCalls, flush, toEnd } from './steps';

it('fails with a file that cannot be flushed, however the work is done', async () => {
  // The system refuses to flush this one.
  const file = openSync('/dev/null', 'w');
  expect(() => toEnd(flush(file))).toThrow('EINVAL');
  await expect(betweenCalls(flush(file), () => true)).rejects.toThrow('EINVAL');
  closeSync(file);
});
