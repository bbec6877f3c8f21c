import { fileURLToPath } from 'node:url';
import type { Window } from '../../platform/types';
import { isInside } from './inside';

/** Loads pages into windows, and keeps windows from going anywhere else. Nothing else in the program loads a page. */

export const INTERNAL_SCHEMES = ['file:', 'app:'] as const;

export interface NavigationPolicy {
  /** The folder of the built pages. No other file on the computer counts as a page, whatever its name. */
  pagesFolder: string;
  /** For development only: a server on this computer that provides the pages instead. */
  devServerOrigin?: string;
}

export class NavigationBlocked extends Error {
  override readonly name = 'NavigationBlocked';

  constructor(address: string) {
    super(`Orvane blocked navigation to ${address}. This app only ever loads its own local pages.`);
  }
}

/** Returns the origin of a server on this computer, or undefined: no setting can name a server elsewhere. */
export function localOrigin(address = ''): string | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url?.protocol === 'http:' && ['localhost', '127.0.0.1'].includes(url.hostname)
    ? url.origin
    : undefined;
}

export function isAllowedUrl(address: string, policy: Partial<NavigationPolicy> = {}): boolean {
  return INTERNAL_SCHEMES.some((scheme) => address.startsWith(scheme)) || isFromDevServer(address, policy);
}

/** Compares the origins, because `http://localhost:5173@example.com` starts like the address of the server. */
function isFromDevServer(address: string, { devServerOrigin }: Partial<NavigationPolicy>): boolean {
  return devServerOrigin !== undefined && localOrigin(address) === devServerOrigin;
}

/**
 * Whether the address is one of the program's pages. No other file on this computer may get the bridge, through which a page
 * reaches the class data.
 */
export function isOwnPage(address: string, policy: NavigationPolicy): boolean {
  if (isFromDevServer(address, policy)) return true;
  try {
    return isInside(policy.pagesFolder, fileURLToPath(address));
  } catch {
    // The address does not name a file on this computer.
    return false;
  }
}

export async function loadAppRoute(
  window: Pick<Window, 'load'>,
  address: string,
  policy: NavigationPolicy,
): Promise<void> {
  if (!isOwnPage(address, policy)) throw new NavigationBlocked(address);
  await window.load(address);
}

/** Keeps the window on the program's own pages. The platform opens no new windows or embedded views for a page. */
export function lockNavigation(window: Pick<Window, 'lockNavigation'>, policy: NavigationPolicy): void {
  window.lockNavigation((address) => isOwnPage(address, policy));
}
