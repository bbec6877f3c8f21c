import { randomUUID } from 'node:crypto';
import type { Page } from '../browser/pages';

/** A call to the main process from a script that runs over a page. */
interface Call {
  channel: string;
  payload?: unknown;
}

/** Defines the constant `wire` for the script. The main process answers its calls one after the other. */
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
 * Runs a script that draws over a page, in an isolated world: the page's scripts can reach neither the script nor what it
 * draws in a closed shadow root. Resolves to the payload of the script's call `answer`, or to undefined if the page closes
 * before. When `unwanted` aborts, calls the script's `wire.dismiss`.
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
