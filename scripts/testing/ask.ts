import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { inject } from 'vitest';

declare module 'vitest' {
  interface ProvidedContext {
    door: string;
  }
}

/** Asks the test run (`run.mjs`) for something that all test files share. */
async function ask(what: 'program' | 'browser'): Promise<string> {
  const door = connect(inject('door'));
  door.write(what);
  const { value, error } = JSON.parse(await text(door));
  if (error) throw new Error(error);
  return value;
}

/** Call this in a test that needs `dist`. Builds the program if any source file is newer than `dist`. */
export const builtProgram = () => ask('program');

/** Returns the address of the browser that all test files share. */
export const sharedBrowser = () => ask('browser');
