import type { Session } from '../browser/pipe';
import { makeCodec } from '../codec';
import { handOverBytes } from './bytes';
import { BINDING, type FromPage, LAST_BYTES, MORE_BYTES, RECEIVER, type ToPage } from './frame';

const codec = makeCodec();

const TAKE = `globalThis[Symbol.for(${JSON.stringify(RECEIVER)})].take`;

type Tell = (message: ToPage) => void;

/**
 * This process's end of the wire. Answers go to the document that asked; everything else goes to the document of the
 * moment, or waits for the next one.
 */
export function talkWith(page: Session, hear: (message: FromPage, answer: Tell) => void): Tell {
  let document: number | undefined;
  let unpack: (text: string) => void;
  let unheard: ToPage[] = [];
  /** While bytes are handed over, later messages wait their turn. */
  let underWay = 0;
  let lastHandedOver = Promise.resolve();

  function tell(message: ToPage, executionContextId: number): void {
    const { text, parts } = codec.pack(message);
    const deliver = () => {
      // The browser reads a text within an expression four times as fast as an argument.
      const call = { expression: `${TAKE}(${JSON.stringify(text)})`, contextId: executionContextId };
      // A document that has gone needs no answer.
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
    // Frames within a page have no wire, so the first to speak is the page itself.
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

/** Takes the texts of one document in their order. */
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
