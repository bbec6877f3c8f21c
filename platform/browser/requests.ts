import { readFile } from 'node:fs/promises';
import { dirname, extname, join, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import type { BrowsingSession, LoadFailure } from '../types';
import type { Page } from './pages';

/** What the program lets through, for every page alike. */
export interface RequestRules {
  pagesFolder: string;
  allows: Parameters<BrowsingSession['onRequest']>[0];
  headers: Parameters<BrowsingSession['onResponse']>[0];
}

/** What one window lets through, and wants to know. */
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
 * Answers every request of a page from the built pages, and nothing else of this computer. The browser would read the
 * files itself, but then without response headers, and any file that an address names.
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
      // The program lets no page through that is not its own, so this is its server for work on the screens.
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

  // A page that closes while its request is answered needs no answer.
  page.on('Fetch.requestPaused', (event) => void answer(event).catch(() => undefined));
  void page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }).catch(() => undefined);

  /** The browser comes to ask for them a moment later, one by one. */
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
