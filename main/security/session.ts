import type { BrowsingSession, SessionNetworkOperations } from '../../platform/types';
import { isOwnPage, type NavigationPolicy } from './navigation';

/** Closes the browser's own ways to a network, which the kill switch of this process does not reach. */

/** The kinds of address that a page may request. */
export const ALLOWED_SCHEMES = ['file:', 'devtools:', 'blob:', 'data:', 'chrome-extension:'] as const;

export const PRE_READY_SWITCHES: readonly { name: string; value?: string }[] = [
  { name: 'disable-features', value: 'WebRTC,WebRtcHideLocalIpsWithMdns,MediaRouter,OutOfBlinkCors' },
  { name: 'webrtc-ip-handling-policy', value: 'disable_non_proxied_udp' },
  { name: 'force-webrtc-ip-handling-policy', value: 'disable_non_proxied_udp' },
  { name: 'disable-background-networking' },
  { name: 'disable-component-update' },
  { name: 'disable-domain-reliability' },
  { name: 'no-pings' },
  { name: 'disable-sync' },
  { name: 'disable-breakpad' },
  { name: 'metrics-recording-only' },
];

export const CSP = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self'",
  "media-src 'self' blob:",
  "connect-src 'none'",
  "object-src 'none'",
  "frame-src 'none'",
  "worker-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
  "frame-ancestors 'none'",
  "webrtc 'block'",
].join('; ');

export class SessionNetworkBlocked extends Error {
  override readonly name = 'SessionNetworkBlocked';

  constructor(operation: string) {
    super(`Orvane blocked a network call: ${operation}. This app is offline by design.`);
  }
}

const MARKER = Symbol.for('pellwick.session.blocked');

type Denial = (session: BrowsingSession, policy: NavigationPolicy) => void;

const DENIALS = new Map<string, Denial>([
  ['session.fetch', seal('fetch')],
  ['session.preconnect', seal('preconnect')],
  ['session.resolveHost', seal('resolveHost')],
  ['session.downloadURL', seal('downloadURL')],
  // Without a proxy, the browser never downloads a configuration script for one.
  ['proxy:direct', (session) => void session.setProxy('direct')],
  ['session.reloadProxy', seal('reloadProxy')],
  ['spellchecker', (session) => session.setSpellChecker(false)],
  [
    'spellchecker:dictionaries',
    (session) => session.setSpellCheckerDictionaryAddress('file:///nonexistent/'),
  ],
  ['downloads', (session) => session.onDownload(() => false)],
  ['permission:request', (session) => session.onPermissionRequest(() => false)],
  ['permission:check', (session) => session.onPermissionCheck(() => false)],
  ['requests', (session, policy) => session.onRequest((address) => isAllowedRequest(address, policy))],
]);

export const SESSION_DENIALS: readonly string[] = [...DENIALS.keys()];

/** May be called more than once. */
export function hardenSession(session: BrowsingSession, policy: NavigationPolicy): readonly string[] {
  for (const deny of DENIALS.values()) deny(session, policy);
  return SESSION_DENIALS;
}

function isAllowedRequest(address: string, policy: NavigationPolicy): boolean {
  if (isOwnPage(address, policy)) return true;
  return !address.startsWith('file:') && ALLOWED_SCHEMES.some((scheme) => address.startsWith(scheme));
}

export function applyCspHeaders(session: Pick<BrowsingSession, 'onResponse'>): void {
  session.onResponse((headers) => ({ ...headers, 'Content-Security-Policy': CSP }));
}

function seal(operation: keyof SessionNetworkOperations): Denial {
  const sealed = Object.assign(
    () => {
      throw new SessionNetworkBlocked(`session.${operation}`);
    },
    { [MARKER]: true },
  );
  return (session) => {
    if (!(MARKER in session[operation])) session[operation] = sealed;
  };
}
