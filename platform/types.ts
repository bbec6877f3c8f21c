/**
 * All that the rest of the program can do with the desktop. These are plain interfaces, so a test can pass objects of its
 * own. The real ones come from `platform/index.ts`.
 */
export interface Platform {
  readonly app: App;
  readonly session: BrowsingSession;
  readonly network: NetworkFacility;
  readonly secureStorage: SecureStorage;
  readonly dialogs: Dialogs;
  readonly printers: Printers;
  readonly displays: Displays;
  readonly power: PowerEvents;
  readonly viewer: Viewer;

  /** Opens an empty window, visible at once unless it is for printing. Its functions wait for the browser if necessary. */
  openWindow(options: WindowOptions): Window;
  /** All open windows, including print windows, which are never visible. */
  windows(): Window[];
  /** Sets the function that answers all calls from pages. The page gets what `answer` resolves to, unchanged. */
  answerCalls(answer: (call: PageCall) => Promise<unknown>): void;
}

export type Unsubscribe = () => void;

// ── The program itself ──

export type KnownFolder = 'home' | 'documents' | 'downloads' | 'temp';

export interface App {
  readonly version: string;
  /** The application folder: `dist/` and `db/migrations/` lie in it. */
  readonly folder: string;
  /** False when the program runs from its source tree. */
  readonly packaged: boolean;
  knownFolder(name: KnownFolder): string;

  /** Adds a switch for the browser. Only before `whenReady`. If added twice, its values are joined with a comma. */
  addSwitch(name: string, value?: string): void;
  /** Only before `claimSingleInstance`, which puts its lock into this folder. */
  setUserDataFolder(folder: string): void;
  /** Only before `whenReady`, which puts the browser's profile into this folder. */
  setSessionDataFolder(folder: string): void;
  userDataFolder(): string;

  /**
   * Returns false if another copy uses the same user-data folder. That copy is notified, and this one has to call `exit(0)`.
   * If the other copy is already quitting, this waits for its end and returns true.
   */
  claimSingleInstance(): boolean;
  onSecondInstance(listener: () => void): void;

  /** Starts the browser. Does not wait for its window, so that other work can go on meanwhile. */
  whenReady(): Promise<void>;
  onWindowAllClosed(listener: () => void): void;
  /** `listener` runs once when the program quits, for any reason. The program waits for it before it ends. */
  onBeforeQuit(listener: () => void | Promise<void>): void;
  /** Closes every window, runs the listeners of `onBeforeQuit` and ends the process. The exit code is 0 by default. */
  quit(code?: number): void;
  /** Ends the process at once. Does not close the windows or run the listeners of `onBeforeQuit`. */
  exit(code: number): void;
}

// ── Windows ──

export type WindowKind = 'main' | 'print' | 'projector';

export interface WindowOptions {
  kind: WindowKind;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  /** The color of the window until the page is painted, as `#rrggbb`. */
  backgroundColor?: string;
  /** The display that the window fills. If absent, the window gets its `width` and `height`. */
  fills?: Promise<Display | undefined>;
  /** Called when Escape is pressed in the window. */
  onEscape?: () => void;
  /**
   * The text of the built bridge script. It runs before every script of the page, in the main frame only, and has the
   * constant `wire` (see `Wire`) in its scope. The page can use only what the bridge exposes.
   */
  bridge: string;
  /**
   * Returns the script for isolated frames: those with `sandbox="allow-scripts"`, which can reach neither the page nor the
   * main process. Each runs in a process of its own, which the browser ends with the frame, even if it is busy.
   */
  scriptApart?: () => string;
}

/**
 * The constant `wire` in the scope of a bridge script. A bridge does not import this type. It declares what it uses
 * (`declare const wire: …`), and its test sets `globalThis.wire`.
 *
 * Plain data arrives unchanged in both directions: undefined stays undefined, null stays null, and a `Uint8Array` of any
 * size stays a `Uint8Array`.
 */
export interface Wire {
  /** Resolves to the answer of the main process. Rejects if the payload or the answer is not plain data. */
  call(channel: string, payload?: unknown): Promise<unknown>;
  /** Events that are sent before the first listener is added wait for it. */
  on(event: string, listener: (payload: unknown) => void): Unsubscribe;
}

export interface PageCall {
  /** Set by the platform, so that a page cannot pretend to be in another window. */
  readonly from: WindowKind;
  readonly window: Window;
  readonly channel: string;
  /** `undefined` if the page has sent none. */
  readonly payload: unknown;
}

export interface Window {
  readonly kind: WindowKind;

  /** Resolves when the page has loaded. Rejects with the browser's reason if it cannot load, and also after 20 seconds. */
  load(address: string): Promise<void>;
  /** Sends an event to the page, which gets it as soon as it has loaded. Does nothing after the window has closed. */
  send(event: string, payload?: unknown): void;

  /** Called for every title that the page sets, even if it replaces the title at once. */
  onTitle(listener: (title: string) => void): Unsubscribe;
  onLoadFailed(listener: (failure: LoadFailure) => void): Unsubscribe;
  /** Called when a page has loaded, and when it is painted for the first time. */
  onReadyToShow(listener: () => void): Unsubscribe;
  /** Called when the window has closed, for any reason. */
  onClosed(listener: () => void): Unsubscribe;

  /**
   * Lets the page navigate or redirect only to addresses that `allows` accepts. New windows and embedded web views need no
   * lock: this platform never opens one for a page.
   */
  lockNavigation(allows: (address: string) => boolean): void;

  show(): void;
  focus(): void;
  /** Shows a minimized window again. Otherwise does nothing. */
  restore(): void;
  /** Closes without asking the page. */
  destroy(): void;
  isDestroyed(): boolean;

  /** Print windows only. */
  printToPDF(options: PdfOptions): Promise<Uint8Array>;
  /**
   * Print windows only. Prints what `printToPDF` last drew, so that paper and file are the same document. Never rejects: the
   * answer says whether the printer accepted it.
   */
  print(options: PrintOptions): Promise<PrintAnswer>;
}

export interface LoadFailure {
  address: string;
  isMainFrame: boolean;
  reason: string;
}

/** In device-independent pixels. All displays share one coordinate system. */
export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface PdfOptions {
  pageSize: 'Letter';
  /** On all four sides, in inches. */
  marginInches: number;
  printBackground: boolean;
}

// ── The browsing session that all pages share ──

export interface BrowsingSession extends SessionNetworkOperations {
  // This platform starts its browser without a proxy, spell checker, downloads or permissions, and cannot allow them. So
  // these functions accept only what is already the case.
  setProxy(mode: 'direct'): Promise<void>;
  setSpellChecker(on: false): void;
  setSpellCheckerDictionaryAddress(address: string): void;
  onDownload(refuse: () => false): void;
  onPermissionRequest(refuse: () => false): void;
  onPermissionCheck(refuse: () => false): void;

  /** `allow` is called for every request of every page, before it leaves the page. False cancels the request. */
  onRequest(allow: (address: string) => boolean): void;
  /** `headers` gets the headers of every response, and returns those that the page gets. */
  onResponse(headers: (headers: Record<string, string>) => Record<string, string>): void;
}

/**
 * The network functions that a session has on other platforms. Here they only throw. They exist so that `hardenSession` can
 * replace them with its own stubs.
 */
export interface SessionNetworkOperations {
  fetch: NoWayOut;
  preconnect: NoWayOut;
  resolveHost: NoWayOut;
  downloadURL: NoWayOut;
  reloadProxy: NoWayOut;
}

/** The platform's own network functions, which also only throw. `killswitch.ts` replaces them and `Viewer.openAddress`. */
export interface NetworkFacility {
  request: NoWayOut;
  fetch: NoWayOut;
  resolveHost: NoWayOut;
  WebSocket: new (...args: unknown[]) => unknown;
  isOnline: NoWayOut;
}

type NoWayOut = (...args: unknown[]) => unknown;

// ── The desktop ──

/** Encrypts texts for the teacher's account on this computer. */
export interface SecureStorage {
  isEncryptionAvailable(): boolean;
  /** Whether the key that encrypts all texts can be read on the disk, because it is stored without encryption. */
  isKeyReadable(): boolean;
  encryptString(text: string): Uint8Array;
  /** Throws if the text was not encrypted by this account on this computer. */
  decryptString(sealed: Uint8Array): string;
}

export interface FileFilter {
  name: string;
  /** Without the dot. `*` means every file. */
  extensions: string[];
}

export interface Dialogs {
  /** Resolves to an empty list if the teacher cancels. */
  openFiles(dialog: {
    title: string;
    folder?: string;
    filters?: FileFilter[];
    several?: boolean;
  }): Promise<string[]>;
  /** In this dialog the teacher can also create a folder. */
  chooseFolder(dialog: { title: string; folder?: string }): Promise<string | undefined>;
  chooseSavePath(dialog: {
    title: string;
    folder?: string;
    fileName: string;
    filters?: FileFilter[];
  }): Promise<string | undefined>;
  /** Resolves to true if the teacher agrees. `confirm` is the text of the button for that. */
  askConsent(dialog: { title: string; message: string; confirm: string }): Promise<boolean>;
  /** Resolves when the teacher has closed the dialog. */
  showError(title: string, message: string): Promise<void>;
}

export interface Printer {
  /** The system's name for the printer, which `PrintOptions.deviceName` takes. */
  name: string;
  /** May be empty. */
  displayName: string;
}

export interface PrintOptions {
  /** If false, the teacher chooses the printer in a dialog. */
  silent: boolean;
  printBackground: boolean;
  /** The printer for a silent print. If absent, the system's default printer. */
  deviceName?: string;
  /** The document's name, for the print dialog and the printer's queue. */
  title?: string;
}

export interface PrintAnswer {
  success: boolean;
  /** Contains "cancel" if the teacher has closed the dialog. */
  failureReason?: string;
}

export interface Printers {
  list(): Promise<Printer[]>;
  /** Called by `Window.print`. `gone` aborts when its window closes: that closes the dialog and stops the printing. */
  print(
    document: { pdf: Uint8Array; title: string },
    options: PrintOptions,
    gone?: AbortSignal,
  ): Promise<PrintAnswer>;
}

export interface Display {
  id: string;
  primary: boolean;
  /** True for a built-in display and for the one with the teacher's window: not every desktop knows which is built in. */
  internal: boolean;
  bounds: Bounds;
}

export interface Displays {
  /** The displays that a window can be put on. Empty if the desktop does not let a program choose. */
  list(): Promise<Display[]>;
  /** Called when the displays change, for example when a cable is plugged in or pulled out. */
  onChange(listener: () => void): void;
}

export type PowerEvent = 'lock-screen' | 'unlock-screen' | 'suspend' | 'resume' | 'shutdown';

export interface PowerEvents {
  /** The time since the last keyboard or pointer input anywhere on the desktop. */
  idleSeconds(): number;
  on(event: PowerEvent, listener: () => void): void;
}

export interface Viewer {
  /** Opens a file in its default program. Resolves to an empty text, or to the reason if that failed. */
  openPath(path: string): Promise<string>;
  openAddress: NoWayOut;
}
