import { execFile } from 'node:child_process';
import { resolve } from 'node:path';
import { promisify } from 'node:util';

/** Sets up the program with the sample year, in the session and data folder of `env`. Returns the time in that year. */
export async function makeSampleHome(size, env) {
  const { stdout } = await promisify(execFile)(process.execPath, [resolve('dist/testing/home.js'), size], {
    env,
  });
  return stdout.trim().split('\n').at(-1);
}
