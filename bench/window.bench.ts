import { openTestWindows } from '../platform/testing';

const CALLS = 1000;

/** A call from a page, beside the browser's answer to a plain question over the same pipe. */
export default {
  name: 'A call from a page to the main process and back: under 1 ms',
  async run() {
    const windows = await openTestWindows({ 'index.html': '<!doctype html><title>Page</title>' });
    const window = windows.openWindow();
    await window.load(windows.address('index.html'));
    const call = await windows.run(
      window,
      `const start = performance.now();
       for (let i = 0; i < ${CALLS}; i += 1) await wire.call('nothing');
       return (performance.now() - start) / ${CALLS};`,
    );
    const start = performance.now();
    for (let i = 0; i < CALLS; i += 1) await windows.displays();
    const question = (performance.now() - start) / CALLS;
    await windows.close();
    return [
      { step: 'a call and its answer', ms: Number(Number(call).toFixed(2)) },
      { step: 'yardstick: a question to the browser', ms: Number(question.toFixed(2)) },
    ];
  },
};
