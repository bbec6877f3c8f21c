import { randomUUID } from 'node:crypto';
import type { Page } from '../browser/pages';

/** What a script over a page asks this process. */
interface Call {
  channel: string;
  payload?: unknown;
}

/** What the script finds as the constant `wire`. Its calls are answered one after the other. */
const WIRE = `
  const calls = [];
  let heard;
  globalThis.nextCall = async () => {
    while (calls.length === 0) await new Promise((resolve) => (heard = resolve));
    const { channel, payload } = calls[0];
    return { channel, payload };
  };
  globalThis.answerCall = (value) => {
    calls.shift().resolve(value);
    return nextCall();
  };
  const wire = {
    call: (channel, payload) =>
      new Promise((resolve) => {
        calls.push({ channel, payload, resolve });
        heard?.();
      }),
    dismiss() {},
  };
  globalThis.dismiss = () => wire.dismiss();`;

/**
 * Runs a script over what a page shows, in a world of its own: the page's scripts reach neither it nor what it draws in
 * a closed shadow root. Resolves to the payload of its call `answer`, and to nothing when the page has gone before. Once
 * nobody waits any more, its function `wire.dismiss` is called.
 */
export async function runOver(
  page: Page,
  script: string,
  answer: (channel: string, payload: unknown) => unknown,
  unwanted?: AbortSignal,
): Promise<unknown> {
  const { executionContextId: contextId } = await page.send('Page.createIsolatedWorld', {
    frameId: page.targetId,
    worldName: randomUUID(),
  });
  if (unwanted?.aborted) return undefined;
  const dismissal = { contextId, expression: 'dismiss()' };
  unwanted?.addEventListener('abort', () => {
    page.send('Runtime.evaluate', dismissal).catch(() => undefined);
  });
  let expression = `(() => {${WIRE}\n${script}\nreturn nextCall(); })()`;
  for (;;) {
    const evaluation = { contextId, expression, awaitPromise: true, returnByValue: true };
    const reply = await page.send('Runtime.evaluate', evaluation).catch(() => undefined);
    if (!reply) return undefined;
    if (reply.exceptionDetails) throw new Error(reply.exceptionDetails.exception?.description);
    const { channel, payload }: Call = reply.result.value;
    if (channel === 'answer') return payload;
    expression = `answerCall(${JSON.stringify(answer(channel, payload))})`;
  }
}
