import { afterAll, beforeAll, expect, test } from 'vitest';
import { openTestWindows } from './testing';

/** A page that runs what it is sent and calls back with the result. */
const PAGE = `<!doctype html><title>Page</title><body>Ada Okafor<script src="page.js"></script>`;
const SCRIPT = `wire.on('run', async ({ id, code }) => {
  const result = await Object.getPrototypeOf(async () => {}).constructor(code)().catch((error) => String(error));
  wire.call('result', { id, result });
});`;

let t: Awaited<ReturnType<typeof openTestWindows>>;
beforeAll(async () => { t = await openTestWindows({ 'index.html': PAGE, 'page.js': SCRIPT }); });
afterAll(() => t.close());

test('hello', async () => {
  const w = t.open();
  const got = new Promise(r => t.windows.answerCalls(async (c) => { r(c.payload); return {ok:true}; }));
  const t0=performance.now();
  await w.load(t.address('index.html'));
  console.log('load', performance.now()-t0);
  w.send('run', { id: 1, code: 'return typeof RTCPeerConnection + document.title' });
  console.log(await got);
});
