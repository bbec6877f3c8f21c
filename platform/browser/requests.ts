import { readFile } from 'node:fs/promises';
import { extname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import { type Signal, signal } from '../signal';
import type { BrowsingSession, LoadFailure } from '../types';
import type { Session } from './pipe';

export interface RequestRules {
  pagesFolder: string;
  allows: Parameters<BrowsingSession['onRequest']>[0];
  headers: Parameters<BrowsingSession['onResponse']>[0];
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
  page: Session,
  rules: RequestRules,
  mayNavigate: (address: string) => boolean,
): Signal<LoadFailure> {
  const failed = signal<LoadFailure>();

  async function answer({ requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent) {
    const address = request.url;
    const isPage = resourceType === 'Document';
    if (isPage && !mayNavigate(address)) {
      return page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    }
    if (rules.allows(address)) {
      if (!address.startsWith('file:')) return page.send('Fetch.continueRequest', { requestId });
      const body = await readPageFile(rules.pagesFolder, address);
      if (body) {
        const type = CONTENT_TYPES.get(extname(new URL(address).pathname)) ?? 'application/octet-stream';
        const headers = Object.entries(rules.headers({ 'Content-Type': type }));
        return page.send('Fetch.fulfillRequest', {
          requestId,
          responseCode: 200,
          responseHeaders: headers.map(([name, value]) => ({ name, value })),
          body: body.toString('base64'),
        });
      }
    }
    if (isPage) failed.emit({ address, isMainFrame: true, reason: 'blocked' });
    return page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  }

  // A page that closes while its request is answered needs no answer.
  page.on('Fetch.requestPaused', (event) => void answer(event).catch(() => undefined));
  void page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
  return failed;
}

async function readPageFile(folder: string, address: string): Promise<Buffer | undefined> {
  try {
    const path = fileURLToPath(address);
    const inside = relative(folder, path);
    if (inside.startsWith('..') || join(folder, inside) !== path) return undefined;
    return await readFile(path);
  } catch {
    return undefined;
  }
}
