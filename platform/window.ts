import type { Page } from './browser/pages';
import { answerRequests, type RequestRules } from './browser/requests';
import { makeCodec } from './codec';
import type { IdleReport } from './desktop/power';
import { BINDING, type FromPage, frameScript, RECEIVER, type ToPage } from './page/frame';
import { signal } from './signal';
import type { Bounds, LoadFailure, PdfOptions, Printers, Window, WindowOptions } from './types';

const LOAD_PATIENCE_MS = 20_000;
const LETTER_INCHES = { paperWidth: 8.5, paperHeight: 11 };

const codec = makeCodec({
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
});

export interface Surroundings {
  /** The page this window gets; it has run nothing yet. */
  page: Promise<Page>;
  rules: RequestRules;
  printers: Printers;
  /** Answers the calls of this window's page. */
  answer(channel: string, payload: unknown): unknown;
  onIdleReport(report: IdleReport): void;
}

export function createWindow(options: WindowOptions, surroundings: Surroundings): Window {
  const titles = signal<string>();
  const failures = signal<LoadFailure>();
  const ready = signal();
  const closed = signal();
  const loads = signal<string>();

  let destroyed = false;
  let mayNavigate: (address: string) => boolean = () => true;
  /** What this process loads itself is not held up by the lock. */
  let loading = '';
  let lastLoad = '';
  let lastPdf: Uint8Array | undefined;

  /** The page's main document, once it listens. */
  let document: number | undefined;
  let unheard: ToPage[] = [];

  const opened = surroundings.page.then(prepare);
  opened.catch(gone);

  async function prepare(page: Page): Promise<Page> {
    page.on('Page.lifecycleEvent', ({ name, loaderId }) => {
      if (name !== 'load' || !loading) return;
      lastLoad = loaderId;
      loads.emit(loaderId);
    });
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      page.send('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' }).catch(() => undefined);
    });
    page.on('Runtime.executionContextsCleared', () => {
      document = undefined;
      unpack = codec.unpacker(() => undefined);
    });
    let unpack = codec.unpacker(() => undefined);
    page.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
      // Frames within the page have no wire, so the first document to speak is the page itself.
      if (document === undefined) {
        document = executionContextId;
        unpack = codec.unpacker((message) => void hear(page, executionContextId, message as FromPage));
      }
      if (executionContextId === document) unpack(payload);
    });
    void page.closed.then(gone);

    const { width, height } = options;
    await Promise.all([
      page.send('Page.enable'),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      page.send('Runtime.enable'),
      page.send('Runtime.addBinding', { name: BINDING }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: frameScript(options.bridge) }),
      answerRequests(page, surroundings.rules, (address) => address === loading || mayNavigate(address), failures.emit),
      page.begin(),
    ]);
    return page;
  }
}
