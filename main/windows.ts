import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { IpcEvent } from '#shared/ipc/channels';
import type { EventPayloads } from '#shared/ipc/contract';
import type { Window, WindowOptions } from '../platform/types';
import {
  isAllowedUrl,
  loadAppRoute,
  localOrigin,
  lockNavigation,
  type NavigationPolicy,
} from './security/navigation';
import { requirePlatform, state } from './state';

/** Creates the windows of the program: each kind in only one place. */

/** The built pages: `index`, `print` and `presentation`. */
export function rendererDir(): string {
  return join(requirePlatform().app.folder, 'dist', 'pages');
}

/** The one policy for all windows and all pages that they load. */
export function navigationPolicy(): NavigationPolicy {
  const isDev = !requirePlatform().app.packaged;
  return {
    pagesFolder: rendererDir(),
    devServerOrigin: isDev ? localOrigin(process.env.ORV_DEV_SERVER) : undefined,
  };
}

/** Describes the program in the log after a failed start. */
export function appEntryMarker(): string {
  return `pellwick ${requirePlatform().app.version}${existsSync(rendererDir()) ? '' : ' (renderer missing)'}`;
}

function loadPage(window: Window, file: string): Promise<void> {
  const policy = navigationPolicy();
  const address = policy.devServerOrigin
    ? `${policy.devServerOrigin}/${file}`
    : pathToFileURL(join(policy.pagesFolder, file)).href;
  return loadAppRoute(window, address, policy);
}

let mainWindow: Window | undefined;
const afterMainWindow: (() => void)[] = [];

/** Runs whenever the teacher's window has closed. */
export function onMainWindowClosed(listener: () => void): void {
  afterMainWindow.push(listener);
}

export function createMainWindow(): Window {
  const window = openWindow({
    kind: 'main',
    width: 1280,
    height: 860,
    minWidth: 1024,
    minHeight: 700,
    scriptApart: () => builtScript('pdf.js'),
  });
  lockNavigation(window, navigationPolicy());
  window.onReadyToShow(() => window.show());
  window.onClosed(() => {
    for (const listener of afterMainWindow) listener();
  });
  window.onLoadFailed(({ address, isMainFrame }) => {
    // If the program's own page cannot load, this does not load it again: that would never end.
    if (!isMainFrame || address === '' || isAllowedUrl(address, navigationPolicy())) return;
    console.warn(`[nav] blocked load of ${address}; returning to the app`);
    loadShell(window).catch(() => undefined);
  });
  mainWindow = window;
  return window;
}

export function loadShell(window: Window): Promise<void> {
  return loadPage(window, 'index.html');
}

/**
 * Brings the teacher's window to the front. If only the projector's window is left, opens a new one for the teacher. Does
 * nothing before the first one has been opened.
 */
export async function showMainWindow(): Promise<void> {
  if (!mainWindow) return;
  if (mainWindow.isDestroyed()) return loadShell(createMainWindow());
  mainWindow.restore();
  mainWindow.focus();
}

export function tellMainWindow<E extends IpcEvent & keyof EventPayloads>(
  event: E,
  payload: EventPayloads[E],
): void {
  if (mainWindow && !mainWindow.isDestroyed()) mainWindow.send(event, payload);
}

export function loadProjectorPage(window: Window): Promise<void> {
  return loadPage(window, 'presentation.html');
}

export function focusMainWindow(): void {
  mainWindow?.focus();
}

/** The caller locks the window's navigation, loads its page and closes it. */
export function createHiddenPrintWindow(): Window {
  return openWindow({ kind: 'print', width: 816, height: 1056 });
}

/** Only `presentationController` calls this. It owns the window. */
export function createPresentationWindow(fills: WindowOptions['fills']): Window {
  const size = { width: 1280, height: 720 };
  const window = openWindow({
    kind: 'projector',
    ...size,
    backgroundColor: '#0b0f14',
    fills,
    // After a click on the projector's window, it gets the keys. So Escape shows the privacy cover from there, too.
    onEscape: () => state.conceal?.conceal('keypress'),
  });
  lockNavigation(window, navigationPolicy());
  return window;
}

const builtScript = (name: string) =>
  readFileSync(join(requirePlatform().app.folder, 'dist', 'bridge', name), 'utf8');

function openWindow(options: Omit<WindowOptions, 'bridge'>): Window {
  const platform = requirePlatform();
  // The projector has a bridge of its own, which can only receive events.
  const bridge = options.kind === 'projector' ? 'projector.js' : 'main.js';
  return platform.openWindow({ ...options, bridge: builtScript(bridge) });
}
