import { fileURLToPath } from 'node:url';
import type { Window } from '../../platform/types';
import { isInside } from './inside';

/** The only way content gets into a window, and the lock that keeps it there. */

export const INTERNAL_SCHEMES = ['file:', 'app:'] as const;

export interface NavigationPolicy {
  /** The built pages. No other file of the computer is a page, whatever its name. */
  pagesFolder: string;
  /** Only for work on the screens: a server on this computer that the pages come from instead. */
  devServerOrigin?: string;
}

export class NavigationBlocked extends Error {
  override readonly name = 'NavigationBlocked';

  constructor(address: string) {
    super(`Orvane blocked navigation to ${address}. This app only ever loads its own local pages.`);
  }
}

/** The origin of a server on this very computer. No setting can name another one. */
export function localOrigin(address = ''): string | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url?.protocol === 'http:' && ['localhost', '127.0.0.1'].includes(url.hostname)
    ? url.origin
    : undefined;
}

export function isAllowedUrl(address: string, policy: Partial<NavigationPolicy> = {}): boolean {
  return INTERNAL_SCHEMES.some((scheme) => address.startsWith(scheme)) || isFromDevServer(address, policy);
}

/** By its origin: `http://localhost:5173@example.com` begins like the server too. */
function isFromDevServer(address: string, { devServerOrigin }: Partial<NavigationPolicy>): boolean {
  return devServerOrigin !== undefined && localOrigin(address) === devServerOrigin;
}

/** A file of this computer that is not one of the program's pages must never meet the bridge. */
export function isOwnPage(address: string, policy: NavigationPolicy): boolean {
  if (isFromDevServer(address, policy)) return true;
  try {
    return isInside(policy.pagesFolder, fileURLToPath(address));
  } catch {
    // No file of this computer.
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

/** The page can go nowhere by itself. New windows and embedded views the platform never opens for a page. */
export function lockNavigation(window: Pick<Window, 'lockNavigation'>, policy: NavigationPolicy): void {
  window.lockNavigation((address) => isOwnPage(address, policy));
}
