import { execFile } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

const maker = fileURLToPath(new URL('../dist/testing/home.js', import.meta.url));

/** Sets the program up with the sample year, in the session and data folder of `env`. Answers what time it is there. */
export async function makeSampleHome(size, env) {
  const { stdout } = await promisify(execFile)(process.execPath, [maker, size], { env });
  return stdout.trim().split('\n').at(-1);
}
