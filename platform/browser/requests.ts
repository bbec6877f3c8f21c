import { readFile } from 'node:fs/promises';
import { dirname, extname, join, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import type { BrowsingSession, LoadFailure } from '../types';
import type { Page } from './pages';

/** The rules for the requests of all pages. */
export interface RequestRules {
  pagesFolder: string;
  allows: Parameters<BrowsingSession['onRequest']>[0];
  headers: Parameters<BrowsingSession['onResponse']>[0];
}

/** The rules of one window, which also wants to know about failures. */
interface WindowRules {
  mayNavigate(address: string): boolean;
  onFailure(failure: LoadFailure): void;
}

const CONTENT_TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.woff2', 'font/woff2'],
  ['.mp3', 'audio/mpeg'],
  ['.wav', 'audio/wav'],
]);

/**
 * Answers every request of a page with a file from the folder of built pages, and with no other file of this computer. If
 * the browser read the files itself, there would be no response headers, and a page could read any file.
 */
export function answerRequests(
  page: Pick<Page, 'send' | 'on' | 'targetId'>,
  rules: RequestRules,
  window: WindowRules,
): void {
  async function answer({ requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent) {
    const address = request.url + (request.urlFragment ?? '');
    const refuse = () => page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    const isPage = resourceType === 'Document';
    if (isPage && !window.mayNavigate(address)) return refuse();
    if (rules.allows(address)) {
      // Besides the built pages, the program allows only one source of pages: the development server (`ORV_DEV_SERVER`).
      if (!address.startsWith('file:')) return page.send('Fetch.continueRequest', { requestId });
      const body = await readPageFile(rules.pagesFolder, address);
      if (body) return page.send('Fetch.fulfillRequest', { requestId, responseCode: 200, ...body });
    }
    if (isPage) {
      window.onFailure({
        address,
        isMainFrame: frameId === page.targetId,
        reason: 'Orvane lets no page go there.',
      });
    }
    return refuse();
  }

  const readAhead = new Map<string, Promise<string | undefined>>();

  // Fails if the page closes meanwhile. Then it needs no answer.
  page.on('Fetch.requestPaused', (event) => void answer(event).catch(() => undefined));
  void page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }).catch(() => undefined);

  /** Reads the files that a page refers to before the browser asks for them, which it does a moment later, one by one. */
  function readWhatItNames(path: string, html: string): void {
    for (const [, name = ''] of html.matchAll(/ (?:src|href)="([^":]+)"/g)) {
      const named = join(dirname(path), name);
      readAhead.set(
        named,
        readBase64(named).catch(() => undefined),
      );
    }
  }

  async function readPageFile(folder: string, address: string) {
    try {
      const path = fileURLToPath(address);
      if (!path.startsWith(folder + sep)) return undefined;
      const type = CONTENT_TYPES.get(extname(path)) ?? 'application/octet-stream';
      const responseHeaders = Object.entries(rules.headers({ 'Content-Type': type }));
      const body = (await readAhead.get(path)) ?? (await readBase64(path));
      readAhead.delete(path);
      if (path.endsWith('.html')) readWhatItNames(path, Buffer.from(body, 'base64').toString());
      return {
        body,
        responseHeaders: responseHeaders.map(([name, value]) => ({ name, value })),
      };
    } catch {
      return undefined;
    }
  }
}

const readBase64 = async (path: string) => (await readFile(path)).toString('base64');
