import { execFile } from 'node:child_process';
import { resolve } from 'node:path';
import { promisify } from 'node:util';

/** Sets the program up with the sample year, in the session and data folder of `env`. Answers what time it is there. */
export async function makeSampleHome(size, env) {
  const { stdout } = await promisify(execFile)(process.execPath, [resolve('dist/testing/home.js'), size], {
    env,
  });
  return stdout.trim().split('\n').at(-1);
}
