import { fileURLToPath } from 'node:url';
import type { Window } from '../../platform/types';
import { isInside } from './inside';

/** The only way content gets into a window, and the lock that keeps it there. */

export const INTERNAL_SCHEMES = ['file:', 'app:'] as const;

export interface NavigationPolicy {
  /** The built pages. No other file of the computer is a page, whatever its name. */
  pagesFolder: string;
}

export class NavigationBlocked extends Error {
  override readonly name = 'NavigationBlocked';

  constructor(address: string) {
    super(`Orvane blocked navigation to ${address}. This app only ever loads its own local pages.`);
  }
}

export function isAllowedUrl(address: string): boolean {
  return INTERNAL_SCHEMES.some((scheme) => address.startsWith(scheme));
}

/** A file of this computer that is not one of the program's pages must never meet the bridge. */
export function isOwnPage(address: string, { pagesFolder }: NavigationPolicy): boolean {
  try {
    return isInside(pagesFolder, fileURLToPath(address));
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
