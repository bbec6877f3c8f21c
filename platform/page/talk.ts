import type { Session } from '../browser/pipe';
import { makeCodec } from '../codec';
import { handOverBytes } from './bytes';
import { BINDING, type FromPage, LAST_BYTES, MORE_BYTES, RECEIVER, type ToPage } from './frame';

const codec = makeCodec();

const TAKE = `globalThis[Symbol.for(${JSON.stringify(RECEIVER)})].take`;

type Tell = (message: ToPage) => void;

/**
 * Connects the main process with a page, and returns the function that sends messages to the page. An answer goes to the
 * document that made the call. Any other message goes to the current document, or waits for the next one.
 */
export function talkWith(page: Session, hear: (message: FromPage, answer: Tell) => void): Tell {
  let document: number | undefined;
  let unpack: (text: string) => void;
  let unheard: ToPage[] = [];
  /** The number of messages that wait for their bytes. Until it is 0, later ones wait too, which keeps the order. */
  let underWay = 0;
  let lastHandedOver = Promise.resolve();

  function tell(message: ToPage, executionContextId: number): void {
    const { text, parts } = codec.pack(message);
    const deliver = () => {
      // The text is part of the expression: there the browser reads it four times as fast as in an argument.
      const call = { expression: `${TAKE}(${JSON.stringify(text)})`, contextId: executionContextId };
      // Fails if the document has gone. Then nobody needs the message.
      page.send('Runtime.evaluate', { ...call, allowUnsafeEvalBlockedByCSP: false }).catch(() => undefined);
    };
    if (parts.length === 0 && underWay === 0) {
      deliver();
      return;
    }
    underWay += 1;
    lastHandedOver = lastHandedOver
      .then(() => handOverBytes(page, executionContextId, parts))
      .then(deliver, (error: Error) => {
        if (message[0] === 'answer') tell(['failed', message[1], error.message], executionContextId);
      })
      .finally(() => {
        underWay -= 1;
      });
  }

  page.on('Runtime.executionContextsCleared', () => {
    document = undefined;
  });
  page.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
    // Frames within a page cannot send anything, so the first context that does is the page itself.
    if (document === undefined) {
      document = executionContextId;
      unpack = unpacker((message) => hear(message, (answer) => tell(answer, executionContextId)));
      for (const message of unheard) tell(message, executionContextId);
      unheard = [];
    }
    if (executionContextId === document) unpack(payload);
  });
  void page.send('Runtime.enable').catch(() => undefined);
  void page.send('Runtime.addBinding', { name: BINDING }).catch(() => undefined);

  return (message) => {
    if (document === undefined) unheard.push(message);
    else tell(message, document);
  };
}

/** Returns a function that takes the texts of one document in order, and calls `hear` with each complete message. */
function unpacker(hear: (message: FromPage) => void): (text: string) => void {
  let pieces: Buffer[] = [];
  let parts: Uint8Array[] = [];
  return (text) => {
    const carriesBytes = text.startsWith(MORE_BYTES) || text.startsWith(LAST_BYTES);
    if (carriesBytes) pieces.push(Buffer.from(text.slice(1), 'base64'));
    if (text.startsWith(LAST_BYTES)) {
      parts.push(new Uint8Array(Buffer.concat(pieces)));
      pieces = [];
    }
    if (carriesBytes) return;
    const arrived = parts;
    parts = [];
    hear(codec.unpack({ text, parts: arrived }) as FromPage);
  };
}
