import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { inject } from 'vitest';

declare module 'vitest' {
  interface ProvidedContext {
    door: string;
  }
}

/** Asks the test run for what its files share. */
async function ask(what: 'program' | 'browser'): Promise<string> {
  const door = connect(inject('door'));
  door.write(what);
  const { value, error } = JSON.parse(await text(door));
  if (error) throw new Error(error);
  return value;
}

/** For a test that needs `dist`: builds it unless it is newer than all it is made from. */
export const builtProgram = () => ask('program');

/** Where to connect to the one browser for pages. */
export const sharedBrowser = () => ask('browser');
