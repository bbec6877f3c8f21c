import { spawnSync } from 'node:child_process';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { openTestWindows } from './testing';
import type { Window } from './types';

type TestWindows = Awaited<ReturnType<typeof openTestWindows>>;

const PAGES = {
  'index.html': '<!doctype html><title>Page</title><script type="module" src="page.js"></script><body>',
  'page.js': 'globalThis.moduleRan = true',
  'document.html': '<!doctype html><title>Document</title><h1>Report card of Ada Okafor</h1>',
};

let windows: TestWindows;
let main: Window;

beforeAll(async () => {
  windows = await openTestWindows(PAGES);
  windows.rules.headers = (headers) => ({ ...headers, 'Content-Security-Policy': "connect-src 'none'" });
  main = windows.openWindow();
  await main.load(windows.address('index.html'));
});

afterAll(() => windows.close());

describe('calls and events', () => {
  test('keep absent, null, bytes and odd keys apart in both directions', async () => {
    windows.answerCalls(async ({ payload }) => payload);
    const answer = await windows.run(
      main,
      `const sent = { nothing: null, absent: undefined, bytes: new Uint8Array([0, 255]), $: 5, list: [undefined, null] };
       const got = await wire.call('echo', sent);
       return { got, without: (await wire.call('echo')) === undefined, isBytes: got.bytes instanceof Uint8Array };`,
    );
    expect(answer).toStrictEqual({
      got: { nothing: null, bytes: new Uint8Array([0, 255]), $: 5, list: [undefined, null] },
      without: true,
      isBytes: true,
    });
  });

  test('carry more than one message can hold', async () => {
    const size = 120 * 1024 * 1024;
    windows.answerCalls(async ({ payload }) => payload);
    const start = performance.now();
    const result = await windows.run(
      main,
      `const bytes = new Uint8Array(${size}); bytes[${size - 1}] = 7;
       const got = await wire.call('echo', bytes);
       return [got.length, got[${size - 1}]];`,
    );
    console.log('120MB', performance.now() - start);
    expect(result).toEqual([size, 7]);
  });
  test('speed', async () => {
    windows.answerCalls(async ({ payload }) => payload);
    console.log(
      await windows.run(
        main,
        `const t=performance.now(); for(let i=0;i<1000;i++) await wire.call('echo', {a:1}); return (performance.now()-t)/1000`,
      ),
    );
  });
});
