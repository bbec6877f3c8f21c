import type { Session } from '../browser/pipe';
import { makeCodec } from '../codec';
import { BINDING, type FromPage, RECEIVER, type ToPage } from './frame';

const codec = makeCodec({
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
});

const DELIVER = `(text) => globalThis[Symbol.for(${JSON.stringify(RECEIVER)})](text)`;

type Tell = (message: ToPage) => void;

/**
 * This process's end of the wire. Answers go to the document that asked; everything else goes to the document of the
 * moment, or waits for the next one.
 */
export function talkWith(page: Session, hear: (message: FromPage, answer: Tell) => void): Tell {
  let document: number | undefined;
  let unpack: (text: string) => void;
  let unheard: ToPage[] = [];

  function tell(message: ToPage, executionContextId: number): void {
    for (const value of codec.pack(message)) {
      const call = { functionDeclaration: DELIVER, executionContextId, arguments: [{ value }] };
      // A document that has gone needs no answer.
      page.send('Runtime.callFunctionOn', call).catch(() => undefined);
    }
  }

  page.on('Runtime.executionContextsCleared', () => {
    document = undefined;
  });
  page.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
    // Frames within a page have no wire, so the first to speak is the page itself.
    if (document === undefined) {
      document = executionContextId;
      unpack = codec.unpacker((message) =>
        hear(message as FromPage, (answer) => tell(answer, executionContextId)),
      );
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
